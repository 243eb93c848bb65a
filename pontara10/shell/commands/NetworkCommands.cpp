#include "NetworkCommands.h"
#include "CommonExceptionsUnit.h"
#include "HCMWarnings.h"
#include "OlderScenes.h"
#include "OrientationTemplate.h"
#include "PonErrorCheckUnit.h"
#include "PonErrorMemoFrm.h"
#include "PonMainFrm.h"
#include "PonScenarioFrm.h"
#include "Prompts.h"
#include "TrafficImpactCommands.h"

// The step may exchange the numbers of nodes. The sheet stays at its intersection.
static void TakeStep(TfrmPontaraMain& main, void (TUndoManager::*step)()) {
    TSNetwork& net = *main.FLoadedNetwork;
    const TCNode* before = main.CurrentNode();
    const auto place = before ? std::optional(before->mCNodePoint) : std::nullopt;
    (net.undoMang.*step)();
    main.TrafficImpact()->StepTaken();
    const TCNode* now = main.CurrentNode();
    if (!place || !now || now->mCNodePoint == place) return;
    for (const TCNode* other : net.Nodes())
        if (other->mCNodePoint == place)
            return main.DoOpenPropertyForm(main.DoGetCurFormType(), other->mNodeId,
                                           main.DoGetCurrentD(), false, fvUseCurrent);
}

void UndoStep(TfrmPontaraMain& main) {
    TakeStep(main, &TUndoManager::PerformUndo);
}

void RedoStep(TfrmPontaraMain& main) {
    TakeStep(main, &TUndoManager::PerformRedo);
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
    quillon::KeepUnitsOfOlderScenes(network);
    try {
        network.convertUnits(!network.mIsMetric);
    } catch (const ArithmeticError&) {
        Prompts().Message({"The network lies too far from the origin of its coordinates to be "
                           "converted. \"Transform Map\" can move it nearer.",
                           mtWarning});
    }
}
