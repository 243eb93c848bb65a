#!/usr/bin/env python3
"""Writes the fuel and emission tables beside this script.

The figures are our own, from the power that a vehicle needs on a level road; they are not measurements. They serve to compare
alternatives, not to draw up an inventory. A cell is the cost of a tenth of a second: fuel in ten-millionths of a gallon,
emissions in ten-thousandths of a gram.
"""
from collections import namedtuple
from pathlib import Path

Engine = namedtuple("Engine", "megajoules_a_gallon efficiency HC CO NOX")  # grams a gallon, at light load
Vehicle = namedtuple("Vehicle", "engine kilograms drag_area rolling kilowatts idle_gallons_an_hour")

PETROL = Engine(121, 0.27, 9.0, 110, 12)
DIESEL = Engine(136, 0.38, 3.0, 14, 45)
TABLES = [
    Vehicle(PETROL, 1650, 0.80, 0.011, 130, 0.42),  # car
    Vehicle(PETROL, 1250, 0.65, 0.011, 90, 0.30),  # small car
    Vehicle(DIESEL, 9000, 4.5, 0.008, 180, 0.65),  # single-unit truck
    Vehicle(DIESEL, 18000, 6.0, 0.007, 280, 0.80),  # semi-trailer
    Vehicle(DIESEL, 27000, 6.0, 0.007, 320, 0.80),  # the same, loaded
    Vehicle(DIESEL, 32000, 6.8, 0.007, 340, 0.85),  # double trailer
    Vehicle(DIESEL, 14000, 5.5, 0.008, 210, 1.00),  # bus
]
EXTRA_AT_FULL_LOAD = {"HC": 1.0, "CO": 4.0, "NOX": 1.0}
FOOT = 0.3048


def cost(kind, vehicle, feet_a_second, acceleration):
    speed = feet_a_second * FOOT
    force = vehicle.kilograms * (1.05 * acceleration * FOOT + 9.81 * vehicle.rolling) + 0.6 * vehicle.drag_area * speed**2
    watts = min(max(force * speed, 0), vehicle.kilowatts * 1000)
    engine = vehicle.engine
    gallons = vehicle.idle_gallons_an_hour / 36000 + watts / 10 / (engine.efficiency * engine.megajoules_a_gallon * 1e6)
    if kind == "fuel":
        return round(gallons * 1e7)
    load = watts / (vehicle.kilowatts * 1000)
    return round(gallons * getattr(engine, kind) * (1 + EXTRA_AT_FULL_LOAD[kind] * load**2) * 1e4)


for kind in ("fuel", "HC", "CO", "NOX"):
    rows = [["Type", "Speed", *range(-11, 12)], ["Figures of our own making: see make_fuel_tables.py"]]
    for index, vehicle in enumerate(TABLES, 1):
        rows += [[index, speed, *(cost(kind, vehicle, speed, a) for a in range(-11, 12))] for speed in range(111)]
    Path(__file__).with_name(kind + "_data.csv").write_text("".join(",".join(map(str, row)) + "\n" for row in rows))
