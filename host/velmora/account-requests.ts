import { accountMembers } from "../../bridge/channels/account.ts";
import { settingsMembers } from "../../bridge/channels/settings.ts";
import type { RequestDoor } from "../core/request-door.ts";
import { ifSavable } from "../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { safeAccountIpcError } from "./access/ipc-error.ts";

export function answerAccountRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const { changeAccount } = host.vidoraAccountSync;
  door.answer(accountMembers, {
    connectAccount: (credential) => safely(changeAccount(() => host.connectAccount(credential))),
    replaceAccountCredential: (credential) => safely(changeAccount(() => host.replaceAccountCredential(credential))),
    refreshAccountModels: () => safely(host.refreshAccountModels()),
    disconnectAccount: () => changeAccount(ifSavable(host, host.disconnectAccount)),
    getAccountBootstrap: () => host.getAccountBootstrap(),
    setAccountModelSelection: (selection) => host.setAccountModelSelection(selection),
    getAccountUsage: () => host.getAccountUsage(),
    setSessionModelPreference: ifSavable(host, host.setSessionModelPreference),
    setDefaultModelPreference: ifSavable(host, host.setDefaultModelPreference),
  });
  door.answer(settingsMembers, {
    updateProviderSettings: (settings) => host.updateProviderSettings(settings),
    updateDeveloperSettings: (settings) => host.updateDeveloperSettings(settings),
    testProviderConnection: async (provider, options) => ({
      ...(await host.providerService.testConnection(provider, options)),
    }),
    testWebRelay: async (relay) => ({ ...(await host.providerService.testWebRelay(relay)) }),
  });
}

/** A failure can hold the key and paths of the user: the page hears only its code and request number. */
async function safely<Result>(answer: Promise<Result>): Promise<Result> {
  try {
    return await answer;
  } catch (error) {
    throw safeAccountIpcError(error);
  }
}
