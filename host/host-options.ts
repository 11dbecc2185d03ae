import type { PhoneAgentEvent, PhoneEnvironment, PhoneTarget } from "../shared/phone-agent.ts";
import type { ManagedPythonOptions } from "./actions/platform/managed-python.ts";
import type { CompactionSummary } from "./context/compaction/compaction-state.ts";
import type { SummaryRequest } from "./context/compaction/summarize.ts";
import type { StandIns } from "./core/stand-ins.ts";
import type { AppStorageLayout } from "./core/storage/app-storage-layout.ts";
import type { SecretBox } from "./core/storage/secret-box.ts";
import type { DiagnosticsOptions } from "./diagnostics/diagnostics-state.ts";
import type { ProviderTrace } from "./diagnostics/provider-trace.ts";
import type { ImageToUiRuntimeComponent } from "./features/image-to-ui/runtime/component.ts";
import type { captureWebsiteClonerEvidence } from "./features/website-cloner/capture/capture-site.ts";
import type { HostDesktop } from "./host-desktop.ts";
import type { CuratedSkillPackage } from "./skills/packages/read-package.ts";
import type { MediaGatewayOptions } from "./velmora/media-execution/host-media.ts";
import type { VelmoraCredentialStore } from "./velmora/stores/credential-store.ts";
import type { WalletCredentials } from "./velmora/stores/wallet-store.ts";

export interface MediaTools {
  ffmpegPath: string;
  ffprobePath: string;
}

export interface WranglerRuntime {
  cliPath: string;
  /** The launcher that the tool's process loads first. */
  preloadPath: string;
}

/** What the desktop shell hands to the host. Everything is optional: a missing service is one that says so when used. */
export interface HostOptions extends DiagnosticsOptions {
  storageLayout?: AppStorageLayout;
  /** Dialogs, notifications and the rest of the desktop; see `desktopOf`. */
  desktop?: HostDesktop;
  /** Only a checkout has them. */
  standIns?: StandIns;
  /** Pushes to the page on a channel of the bridge; returns false if there is no page to hear it. */
  sendToPage?(channel: string, payload: unknown): boolean;
  /** Adds a line to the shell's debug log. */
  writeDebugLog?(message: string): void;
  /** Seals keys and tokens before they reach a file. */
  secretBox?: SecretBox;
  /** The files and folders (with a closing separator) in which this installation keeps keys. */
  keyPaths?: string[];
  /** Holds the key of the gateway account. */
  velmoraCredentials?: VelmoraCredentialStore;
  /** In place of the network, time limits and pace with which media is asked of the gateway. */
  mediaGateway?: MediaGatewayOptions;
  /** In place of the hidden pages in which a site is captured for its clone. */
  websiteClonerBrowserEvidenceProvider?: typeof captureWebsiteClonerEvidence;
  /** Reads the wallet whose credits pay for the relay's images and videos. */
  promptCorvantaWalletCredentials?(): Promise<WalletCredentials>;
  /** In place of `fetch` for the relay's images and videos. */
  promptCorvantaRelayFetchImpl?: typeof fetch;
  /** Makes the folder that a newly connected account works in, and returns it. */
  defaultAccountWorkspace?(): Promise<string>;
  /** Where the user's own skills lie, when not in their usual place. */
  skillLibraryRoot?: string;
  /** The packages that experts install, in place of those that ship. */
  curatedSkillPackages?: readonly CuratedSkillPackage[];
  /** Whether the registry of plugins offers these two. */
  enableVideoCorvantaPlugin?: boolean;
  enableImageToUiPlugin?: boolean;
  /** What a command that operates the phone needs to reach it. */
  phoneAgentEnvironment?(): PhoneEnvironment;
  phoneAgentLog?(event: PhoneAgentEvent): void;
  /** Lets a turn act on the phone on which its task began. */
  phoneAgentExecute?(action: unknown, target: PhoneTarget, taskSignal?: AbortSignal): Promise<unknown>;
  /** Writes the summary of a compaction in place of the session's model. */
  contextCompactionSummarizer?(request: SummaryRequest): Promise<CompactionSummary>;
  /** The private Python of a packaged application; without one, commands use the system's. */
  managedPython?: ManagedPythonOptions;
  /** The programs that the application carries; where one is missing, the system's is used. */
  gitExecutablePath?: string;
  ripgrepExecutablePath?: string;
  /** Installs the video tools on first use; resolves to nothing where the system's are to be used. */
  dramaMediaTools?(): Promise<MediaTools | undefined>;
  /** Finds and installs the programs that generate user interfaces. */
  imageToUiComponent?: ImageToUiRuntimeComponent;
  /** Pins the runtime that renders branded videos; the file need not exist. */
  videoRuntimeManifestPath?: string;
  /** Installs the tool that publishes websites on first use. */
  resolveWranglerRuntime?(): Promise<WranglerRuntime>;
  /** Background automation starts unless this is false. */
  backgroundAutomationEnabled?: boolean;
  /** Is told how each model call of a turn went. */
  providerTraceObserver?(trace: ProviderTrace): unknown;
}
