/*
 * Changes which models are offered and which one is the default, without asking the gateway. Both
 * operations only describe the next state; the shared helper reads the connected account, applies
 * the change in the write queue and has it stored and projected. A change that throws does so
 * before anything is written.
 */
import type { ModelPreference } from "../../../../shared/account/model-preference.ts";
import { VelmoraAccessError } from "../../access/account-errors.ts";
import { asCoordinatorError, type VelmoraAccountState } from "../account-records.ts";
import { isPreferenceAvailable, normalizeRequestedModelIds } from "../model-selection.ts";
import type { AccountConnection } from "./account-connection.ts";
import { readConnected } from "./read-connected.ts";

/** Chooses the models that the composer offers. */
export async function setModelSelection(connection: AccountConnection, modelIds: readonly string[]): Promise<string[]> {
  return changeState(connection, (state, { modelId }) => {
    if (!isPreferenceAvailable(state.defaults, state.catalog)) {
      throw new Error("The current Velmora default model is not available.");
    }
    // The default's id goes along because the selection has to contain it; a list without it is
    // refused.
    const selectedModelIds = normalizeRequestedModelIds(modelIds, state.catalog, modelId);
    return [{ ...state, selectedModelIds }, selectedModelIds];
  });
}

export async function setDefaultPreference(
  connection: AccountConnection,
  preference: ModelPreference,
): Promise<ModelPreference> {
  return changeState(connection, (state) => {
    // A default must come from the selected models, not merely from the catalogue.
    if (!isPreferenceAvailable(preference, state.catalog, state.selectedModelIds)) {
      throw new Error("The requested Velmora default model preference is not available.");
    }
    // Copied, so the stored state doesn't share the caller's object.
    const defaults = { ...preference };
    return [{ ...state, defaults }, defaults];
  });
}

async function changeState<Answer>(
  connection: AccountConnection,
  change: (state: VelmoraAccountState, defaults: ModelPreference) => [next: VelmoraAccountState, answer: Answer],
): Promise<Answer> {
  const attempt = connection.attempt();
  return connection.serializeConnectionWrite(async () => {
    attempt.check();
    const { state, credential } = await readConnected(connection);
    // Without a default there is nothing to select around, so both operations stop here.
    if (!state.defaults) throw asCoordinatorError(new VelmoraAccessError("no_usable_models"), state.account);
    const [next, answer] = change(state, state.defaults);
    await connection.writeAccountState(next, state, credential.apiKey, attempt);
    return answer;
  });
}
