export type DesktopUpdateChannel = "stable" | "qa";

/** Where the releases of one channel lie for one kind of machine. */
export interface DesktopUpdateEndpoint {
  channel: DesktopUpdateChannel;
  platform: string;
  arch: string;
  /** Without credentials, query, fragment or trailing slash. */
  directoryUrl: string;
  feedUrl: string;
  feedFile: string;
}

export interface EndpointConfig {
  baseUrl: string;
  channel: DesktopUpdateChannel;
  platform: string;
  arch: string;
  allowTrustedIntranetHttp?: boolean;
}

/** A build for a company's own network names its mirror here. It is the one address trusted without HTTPS. */
export const INTRANET_UPDATE_BASE_URL = "";

const disabledHost = "updates.invalid";
const macosTarget = { platformDirectory: "macos", feedFile: "latest-mac.yml" };
const targets = new Map([
  ["win32-x64", { platformDirectory: "windows", feedFile: "latest.yml" }],
  ["darwin-arm64", macosTarget],
  ["darwin-x64", macosTarget],
]);

export function targetParts(platform: string, arch: string): { platformDirectory: string; feedFile: string } {
  const target = targets.get(`${platform}-${arch}`);
  if (!target) throw new Error(`Unsupported desktop update target: ${platform}-${arch}`);
  return target;
}

export function resolveDesktopUpdateChannel(value: string | undefined): DesktopUpdateChannel {
  return value?.trim().toLowerCase() === "qa" ? "qa" : "stable";
}

export const isLoopbackHost = (hostname: string): boolean => /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);

export const isTrustedIntranetSource = (url: URL): boolean =>
  url.origin === URL.parse(INTRANET_UPDATE_BASE_URL)?.origin;

/** Returns null when updates are not configured or are switched off. */
export function resolveDesktopUpdateEndpoint(config: EndpointConfig): DesktopUpdateEndpoint | null {
  const { platform, arch } = config;
  const baseUrl = config.baseUrl.trim();
  if (!baseUrl) return null;
  const { platformDirectory, feedFile } = targetParts(platform, arch);
  const url = new URL(baseUrl);
  const path = url.pathname.replace(/\/+$/, "");
  if (url.hostname === disabledHost && path === "/disabled") return null;

  // A packaged application may carry the address of its very directory, which then also names the channel.
  const tail = path.split("/").filter(Boolean).slice(-3).join("/");
  const pathChannel = (["stable", "qa"] as const).find((name) => tail === `${name}/${platformDirectory}/${arch}`);
  const channel = pathChannel ?? config.channel;

  const mayUseHttp =
    (channel === "qa" && isLoopbackHost(url.hostname)) ||
    (config.allowTrustedIntranetHttp && isTrustedIntranetSource(url));
  if (url.protocol !== "https:" && !(url.protocol === "http:" && mayUseHttp)) {
    throw new Error("Desktop update base URL must use HTTPS (except approved localhost QA and intranet sources).");
  }
  const base = url.origin + path;
  const directoryUrl = pathChannel ? base : [base, channel, platformDirectory, arch].join("/");
  return { channel, platform, arch, directoryUrl, feedUrl: `${directoryUrl}/${feedFile}`, feedFile };
}
