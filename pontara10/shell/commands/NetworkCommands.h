#pragma once

class TfrmPontaraMain;

// Edits and checks of the network as a whole, and of a signal's phase numbers.
void UndoStep(TfrmPontaraMain& main);
void RedoStep(TfrmPontaraMain& main);
void NumberPhases(TfrmPontaraMain& main, int eastWest); // 1: for a main street that runs east-west
void AskHCMQuestionsAgain(TfrmPontaraMain& main);
void DescribeScenario(TfrmPontaraMain& main);
void CheckForErrors(TfrmPontaraMain& main);
void ConvertUnits(TfrmPontaraMain& main);
