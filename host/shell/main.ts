/*
 * Builds the application in dependency order: it claims the single instance, prepares the storage
 * folders, logging and quit handling, then creates the main window object, the host and the update
 * service, and connects them to the page's requests. Only then does it wait for the platform and
 * open the window. Many callbacks are registered before the host exists, so they read `host` when
 * they run, either through `host?.` or through `runningHost()`, which throws during start-up. The
 * `exit` object is shared by the quit handling, the window and the restart hooks, so they all see
 * the same intent.
 */
import { chmodSync, mkdirSync, readFileSync } from "node:fs";
import { join, sep } from "node:path";
import type { DesktopRuntime } from "../../desktop/desktop-runtime.ts";
import { useGatewayOrigin } from "../../shared/account/sites.ts";
import { createSignal } from "../../shared/signal.ts";
import { hostPlatform } from "../core/platform.ts";
import type { StandIns } from "../core/stand-ins.ts";
import { createAppStorageLayout, resolveLocalAppRoot } from "../core/storage/app-storage-layout.ts";
import { setFoldersAside } from "../core/storage/damaged-files.ts";
import { createSecretBox } from "../core/storage/secret-box.ts";
import { inPlainWords } from "../core/storage/storage-failure.ts";
import { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { createVelmoraCredentialStore } from "../velmora/stores/credential-store.ts";
import { createPromptCorvantaWalletStore } from "../velmora/stores/wallet-store.ts";
import { createDesktopAttentionPort } from "./attention/desktop-port.ts";
import { componentHostOptions, initializeComponentResourceManager } from "./components/start-components.ts";
import {
  resolveDebugLogFlag,
  resolveEffectiveDebugLogEnabled,
  resolveEffectiveEvaluationLogEnabled,
  resolveEvaluationLogFlag,
} from "./diagnostics/diagnostics.ts";
import { createShellDiagnostics } from "./diagnostics/shell-diagnostics.ts";
import { createShellLog } from "./diagnostics/shell-log.ts";
import { bindDocumentationTheme } from "./documentation/frame-theme.ts";
import { createHostDesktop } from "./host-desktop.ts";
import { createMonsterOverlayManager } from "./overlay-manager.ts";
import { createPhoneAgentExecute } from "./phone/phone-agent.ts";
import { createPhoneAgentLog, PhoneAgentRuntime } from "./phone/phone-runtime.ts";
import { answerPageRequests } from "./requests/page-requests.ts";
import { createRequestDoor } from "./requests/register.ts";
import { tellOfDamagedFiles } from "./start/damaged-files.ts";
import { ensureDefaultCorvantaWorkspace } from "./start/default-workspace.ts";
import { type DesktopExit, settleDesktopExit, shouldQuitAfterAllWindowsClosed } from "./start/exit-intent.ts";
import { registerMediaSchemes } from "./start/media-schemes.ts";
import { releaseAtQuit } from "./start/shutdown.ts";
import { tellOfUnwritableFolders } from "./start/unwritable-folders.ts";
import { createRestartHooks } from "./updates/restart/restart-hooks.ts";
import {
  completeUpdateRestart,
  createReleaseContext,
  initializeDesktopUpdateService,
} from "./updates/start-updates.ts";
import type { DesktopUpdateService } from "./updates/update-service.ts";
import { buildAppMenuTemplate } from "./window/app-menu.ts";
import { registerExternalBrowserPluginCookieCompat } from "./window/frame-cookies.ts";
import { createMacosInputSourceController, createSystemMacosInputSourceRunner } from "./window/input-source.ts";
import { MainWindow } from "./window/main-window.ts";
import { createPageFiles, pageScheme } from "./window/page-files.ts";
import { createWindowAppearance } from "./window/window-appearance.ts";

/**
 * Both names are used under the current and the legacy credential root and in the host's
 * `keyPaths`, so a changed name would no longer find what is already stored.
 */
const credentialFile = "velmora-credential.json";
const walletFile = "prompt-corvanta-wallet.json";

export interface ShellOptions {
  /** The built page and bridge script. */
  builtFolder: string;
  /** Takes the place of the folder that the platform gives; a development profile's own. */
  localAppRoot?: string;
  standIns?: StandIns;
}

/** Starts the application on a desktop; returns null when an earlier start on the same data has taken over. */
export async function startShell(desktop: DesktopRuntime, options: ShellOptions): Promise<CorvantaBackendHost | null> {
  const { application } = desktop;
  // Comes before any folder is touched, so a second start can't move or write files that the first
  // one is using.
  if (!(await application.claimSingleInstance())) return null;

  // A packaged application ignores the environment variable; only a development run can choose
  // another gateway.
  if (!application.packaged) useGatewayOrigin(process.env.CORVANTA_GATEWAY_ORIGIN);
  const platform = hostPlatform();
  // Mutated in place by its holders; a copy would leave the others with an outdated intent.
  const exit: DesktopExit = { intent: "normal", settled: false };
  const localRoot = options.localAppRoot ?? resolveLocalAppRoot();
  // Threads and logs lie below it, which other users of the machine must not read.
  mkdirSync(localRoot, { recursive: true, mode: 0o700 });
  // `mkdirSync` applies its mode only to folders that it creates. A root that already existed with
  // 0o755 gets 0o700 here.
  chmodSync(localRoot, 0o700);
  const layout = createAppStorageLayout({
    localRoot,
    workspaceRoot: application.folders.documents,
  });
  // Has to happen before the host, the diagnostics and the credential stores below open files in
  // these folders.
  for (const root of [layout.userStateRoot(), layout.userCredentialRoot(), layout.userFieldSalesRoot()]) {
    setFoldersAside(root);
  }
  const { file: shellLogFile, writeDebugLog } = createShellLog(layout.systemLogRoot());
  const flags = {
    debugLog: resolveDebugLogFlag(process.argv, process.env),
    evaluationLog: resolveEvaluationLogFlag(process.argv, process.env),
  };

  // A promise that somebody forgot must not take running work and unsaved threads along.
  process.on("unhandledRejection", (error) => {
    // With a listener registered, Node no longer ends the process on an unhandled rejection. A
    // rejected value that isn't an `Error` is written as it is, since it has no stack.
    writeDebugLog(`Unhandled rejection: ${error instanceof Error ? error.stack : error}`);
    console.error(error);
  });

  const releases = createReleaseContext({
    application,
    layout,
    platform,
    arch: process.arch,
    env: process.env,
    writeDebugLog,
  });
  // May be undefined, hence the optional calls at quit and before the downloads.
  const components = initializeComponentResourceManager(releases);

  // A handle that start-up never came to fill is skipped at quit.
  let host: CorvantaBackendHost | undefined;
  // Declared this early because the quit steps below close over it, though it is assigned only
  // after the host exists.
  let updates: DesktopUpdateService | undefined;
  const inputSource = createMacosInputSourceController(
    createSystemMacosInputSourceRunner(join(application.folders.resources, "macos", "input-source")),
    process.platform,
  );
  // Registered before the host is built, so a quit in the middle of start-up still releases what
  // exists by then. Each step looks up its handle when it runs, not now.
  releaseAtQuit(
    application.beforeQuit,
    [
      { name: "The host", run: () => host?.dispose() },
      { name: "The timing trace", run: () => releases.timing.mark("app_before_quit", { intent: exit.intent }) },
      { name: "The component downloads", run: () => components?.dispose() },
      { name: "The keyboard input source", run: () => inputSource.restore() },
      { name: "The update service", run: () => updates?.dispose() },
    ],
    writeDebugLog,
  );
  application.allWindowsClosed.on(() => {
    // Only an installed application has a place in the dock that brings its window back.
    const staysWithoutWindow = application.packaged && !shouldQuitAfterAllWindowsClosed(process.platform);
    // An unpackaged run quits on every platform once its windows are gone. With the intent
    // `update-install` this handler leaves the exit alone and doesn't call `quit` itself.
    if (staysWithoutWindow || exit.intent === "update-install") return;
    // The exit is settled before `quit` is called, while the host has not yet been disposed by the
    // quit steps.
    settleDesktopExit(exit, () => host?.settleLiveChainsOnShutdown());
    application.quit();
  });
  // The theme and the page origins are passed as functions because no host exists yet; calling one
  // of them before the host is assigned would throw.
  desktop.schemes.register(
    pageScheme,
    createPageFiles(
      join(options.builtFolder, "page"),
      () => runningHost().preferences.theme,
      () => runningHost().subjects.flatMap((subject) => subject.pageOrigins?.(runningHost()) ?? []),
    ),
  );
  // `runningHost` is a function declaration further down and is hoisted, so it can be handed over
  // here.
  registerMediaSchemes(desktop.schemes, runningHost);
  registerExternalBrowserPluginCookieCompat(desktop.responseHeaders);

  const diagnostics = createShellDiagnostics({
    preferencesFile: join(layout.userStateRoot(), "diagnostics-preferences.json"),
    shellLogFile,
    flags,
    // Taken on request, so the diagnostics can be created before the host.
    snapshot: () => runningHost().getDiagnosticsSnapshot(),
  });
  // Worked out once from the preferences at start and the flags. The host and the page's requests
  // get this same value, so a later change of the preference doesn't alter it.
  const debugLogEnabled = resolveEffectiveDebugLogEnabled(diagnostics.startPreferences, flags);

  const appearance = createWindowAppearance(desktop.appearance, () => runningHost().preferences.theme);
  const focusChanged = createSignal<boolean>();
  // Focus can change before the host or its attention runtime exists; such a change is dropped.
  focusChanged.on((focused) =>
    focused ? host?.taskAttention?.onWindowFocused() : host?.taskAttention?.onWindowBackgrounded(),
  );
  // Only the object is made here, since the host needs its send functions. The window itself comes
  // from `createWindow` near the end.
  const mainWindow = new MainWindow({
    desktop,
    platform,
    bridgeScript: readFileSync(join(options.builtFolder, "bridge", "main-bridge.js"), "utf8"),
    userStateRoot: layout.userStateRoot(),
    exit,
    writeDebugLog,
    listeners: {
      opened(window) {
        bindDocumentationTheme(window, appearance);
        host?.taskAttention?.initialize();
      },
      rendererReadyChanged(ready) {
        // The page's readiness is what completes a restart for an update. When the page stops
        // being ready, only the attention runtime is told.
        if (ready) completeUpdateRestart(releases);
        // Attention is ready only later, when the page has subscribed and asks for its records.
        else host?.taskAttention?.setRendererReady(false);
      },
      focusChanged: focusChanged.emit,
      minimized: () => host?.taskAttention?.initialize(),
      // Recordings, unsaved-edit marks and open questions belong to the page that is gone. Kept,
      // they would wait for answers that nobody can give any more.
      pageGone() {
        host?.meetingRecordings.closeAll();
        host?.forgetUnsavedEdits();
        host?.imageToUiQuestions.declineAll();
      },
      // Gives the user's keyboard input source back without holding up the closing; the quit steps
      // restore it again.
      closing: () => void inputSource.restore(),
      mark: (moment) => releases.timing.mark(moment),
    },
    pageAddress: process.env.CORVANTA_DEV_SERVER_URL,
  });

  // One instance serves both sides: the host takes its environment and its execute function, and
  // the page's requests get the object itself.
  const phone = new PhoneAgentRuntime();
  const overlay = createMonsterOverlayManager();
  // `host` is still undefined while the constructor runs, so the project folder callback uses
  // `host?.`. In `keyPaths`, folders end with the separator and files don't, and `.flat()` drops
  // the empty array used when there is no `keyFile`. The credential stores get the current path
  // first and the legacy path last.
  host = new CorvantaBackendHost(layout.userStateRoot(), mainWindow.sendRuntimeEvent, {
    storageLayout: layout,
    desktop: createHostDesktop(desktop, mainWindow, focusChanged, () => host?.activeProject.path),
    standIns: options.standIns,
    sendToPage: mainWindow.sendToPage,
    writeDebugLog,
    // A checkout leaves the user's own skills alone.
    ...(options.localAppRoot && { skillLibraryRoot: join(options.localAppRoot, "isolated-skills") }),
    ...componentHostOptions(releases, components, options.standIns),
    enableVideoCorvantaPlugin: true,
    secretBox: createSecretBox(desktop.secureStorage),
    keyPaths: [
      layout.userCredentialRoot() + sep,
      join(layout.legacyCredentialRoot(), credentialFile),
      join(layout.legacyCredentialRoot(), walletFile),
      // The Feishu client keeps the user's tokens there.
      join(layout.pluginRoot("agenda"), "lark-config") + sep,
      desktop.secureStorage.keyFile ?? [],
    ].flat(),
    phoneAgentEnvironment: phone.getEnvironment,
    phoneAgentLog: createPhoneAgentLog(layout.systemLogRoot()),
    phoneAgentExecute: createPhoneAgentExecute(phone),
    debugLogEnabled,
    debugLogRoot: layout.userLogRoot(),
    evaluationLogEnabled: resolveEffectiveEvaluationLogEnabled(diagnostics.startPreferences, flags),
    velmoraCredentials: createVelmoraCredentialStore(
      join(layout.userCredentialRoot(), credentialFile),
      { secureStorage: desktop.secureStorage },
      join(layout.legacyCredentialRoot(), credentialFile),
    ),
    promptCorvantaWalletCredentials: createPromptCorvantaWalletStore(
      join(layout.userCredentialRoot(), walletFile),
      { secureStorage: desktop.secureStorage },
      join(layout.legacyCredentialRoot(), walletFile),
    ).getCredentials,
    defaultAccountWorkspace: () => ensureDefaultCorvantaWorkspace(application.folders.documents),
  });
  // Gives callbacks a host that is surely there, or an error in plain words instead of a failed
  // property access.
  function runningHost(): CorvantaBackendHost {
    if (!host) throw new Error("The workbench is still starting.");
    return host;
  }

  // Created after the host, because the runtime that takes it is started on the host in the next
  // step.
  const attentionPort = createDesktopAttentionPort({
    desktop,
    platform,
    mainWindow,
    language: () => runningHost().preferences.language,
    writeDebugLog,
  });
  const taskAttention = host.initializeTaskAttentionRuntime(attentionPort, writeDebugLog);
  // A change in the desktop's appearance initializes the attention runtime again, as opening or
  // minimizing the window does.
  desktop.appearance.changed.on(() => taskAttention.initialize());

  // Assigned to the outer variable so that the quit step can dispose it. The hooks receive the
  // same `exit` that the handler for closed windows checks.
  updates = initializeDesktopUpdateService(releases, desktop.installer, createRestartHooks(host, mainWindow, exit));
  desktop.power.resumed.on(() => updates.notifyConnectivityRestored());

  // Reads the language at each call, so a failure is explained in the language chosen by then.
  const explain = (outcome: unknown) => inPlainWords(outcome, host.preferences.language);
  // The door is given the window's `isTrusted` check and `explain`, and the handlers are in place
  // before a window exists that could ask.
  answerPageRequests(createRequestDoor(desktop.requests, mainWindow.isTrusted, explain), {
    desktop,
    host,
    mainWindow,
    appearance,
    diagnostics,
    debugLogEnabled,
    inputSource,
    phone,
    overlay,
    updates,
  });
  desktop.menus.setApplicationMenu(buildAppMenuTemplate(process.platform, mainWindow.sendMenuAction));
  // Since a second start gives up at the claim, the window of the first one is brought forward
  // instead.
  application.secondStart.on(() => mainWindow.window?.focus());
  // Nothing above waits for the platform, so the handlers are registered by the time it reports
  // ready.
  await application.whenReady();
  // Or the page would start without a skill whose update a crash had interrupted.
  await host.skillManagement.recovered;
  await mainWindow.createWindow();
  // Registered only after the first window has been created, so an activation during start-up
  // can't open a second one. Later it brings a window back when none is left.
  application.activated.on(() => {
    if (!mainWindow.window) void mainWindow.createWindow();
  });
  // Not awaited: the window is already usable while components download.
  void components?.startBackgroundDownloads();
  // The notices follow one another and aren't awaited either, so the host is returned without
  // waiting for them. A failure is only logged.
  tellOfUnwritableFolders(desktop, host, localRoot)
    .then(() => tellOfDamagedFiles(desktop, host))
    .catch((error) => writeDebugLog(`The notice of damaged files failed: ${error}`));
  return host;
}
