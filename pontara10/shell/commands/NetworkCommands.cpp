#include "NetworkCommands.h"
#include "CommonExceptionsUnit.h"
#include "HCMWarnings.h"
#include "OrientationTemplate.h"
#include "PonErrorCheckUnit.h"
#include "PonErrorMemoFrm.h"
#include "PonMainFrm.h"
#include "PonScenarioFrm.h"
#include "Prompts.h"
#include "TrafficImpactCommands.h"

void UndoStep(TfrmPontaraMain& main) {
    main.FLoadedNetwork->undoMang.PerformUndo();
    main.TrafficImpact()->StepTaken();
}

void RedoStep(TfrmPontaraMain& main) {
    main.FLoadedNetwork->undoMang.PerformRedo();
    main.TrafficImpact()->StepTaken();
}

void NumberPhases(TfrmPontaraMain& main, int eastWest) {
    if (TSSignal* signal = main.CurrentSignal()) ApplyOrientationTemplate(*signal, eastWest);
}

void AskHCMQuestionsAgain(TfrmPontaraMain& main) {
    ResetHCMWarnings(*main.FLoadedNetwork);
}

void DescribeScenario(TfrmPontaraMain& main) {
    TScenarioWnd(&main).Show(*main.FLoadedNetwork);
}

void CheckForErrors(TfrmPontaraMain& main) {
    TWindowErrorCheck window("Pontara Check: Errors and Warnings", true, "");
    TPontaraErrorCheck(window).CheckPontaraForErrors(*main.FLoadedNetwork, 0, "%any%");
}

void ConvertUnits(TfrmPontaraMain& main) {
    TSNetwork& network = *main.FLoadedNetwork;
    const char* question = network.mIsMetric
                               ? "Convert units of existing file to feet and mph, are you sure?"
                               : "Convert units of existing file to meters and kph, are you sure?";
    if (Prompts().Message({question, mtConfirmation, mbYes | mbNo}) != mrYes) return;
    try {
        network.convertUnits(!network.mIsMetric);
    } catch (const ArithmeticError&) {
        Prompts().Message({"The network lies too far from the origin of its coordinates to be "
                           "converted. \"Transform Map\" can move it nearer.",
                           mtWarning});
    }
}
