#pragma once

// The video recorder of a program: one Windows Media file at a time, used by one thread at a time.
// An answer of 1 is "yes" or "done", 0 the opposite.
//
//     vr_open_wmv_file(...);  vr_start_video_record();
//     for each frame:  fill vr_frame_color_array();  vr_add_video_frame();
//     vr_stop_video_record();

// `profile` 1 asks for the larger file. `quality` is 1 to 100, or 0 for a steady bit rate. `bits`
// must be 24.
int vr_open_wmv_file(const char* path, int fps, int profile, int width, int height, int quality,
                     int bits);
int vr_start_video_record(int reserved = 0);
int vr_is_recording();

int vr_frame_width(); // these four: 0 without an open file
int vr_frame_height();
int vr_frame_period_millis();
// three bytes a pixel, blue first; the bottom row first, without gaps
unsigned char* vr_frame_color_array();
int vr_add_video_frame();

// 1 when the file stands complete. Until then an older file of its name is untouched; without a
// frame none is made.
int vr_stop_video_record(int reserved = 0);
