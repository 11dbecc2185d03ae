import { homedir } from "node:os";
import { resolve } from "node:path";
import { pathRulesOf } from "../../../core/path-identity.ts";
import { hostPlatform } from "../../../core/platform.ts";

/** The client's named configuration, and the folder in which it keeps that and the user's tokens. */
export interface LarkCliProfile {
  profileId: string;
  configRoot: string;
}

export interface VerifiedLarkProfileContext extends LarkCliProfile {
  accountId: string;
}

export function isValidLarkCliProfileBinding({ profileId, configRoot }: LarkCliProfile, platform = hostPlatform()) {
  return pathRulesOf(platform).isAbsolute(configRoot) && /^[^\p{Cc}\s/\\'"`$#!&|;(){}[\]<>?*~]{1,64}$/u.test(profileId);
}

export function sameProfile(left: LarkCliProfile, right: LarkCliProfile): boolean {
  const areValid = isValidLarkCliProfileBinding(left) && isValidLarkCliProfileBinding(right);
  return areValid && left.profileId === right.profileId && resolve(left.configRoot) === resolve(right.configRoot);
}

export function sameVerifiedLarkProfileContext(left: VerifiedLarkProfileContext, right: VerifiedLarkProfileContext) {
  return sameProfile(left, right) && left.accountId !== "" && left.accountId === right.accountId;
}

const PROXIES = ["HTTPS_PROXY", "HTTP_PROXY", "NO_PROXY"];

/**
 * The whole environment of the client. It keeps its secrets below the home folder: a run with another one, or none,
 * would find no login.
 */
export function sealedEnvironment({ configRoot }: LarkCliProfile): Record<string, string> {
  const { env } = process;
  const proxies = PROXIES.flatMap((name) => {
    const proxy = env[name] || env[name.toLowerCase()];
    return proxy ? [[name, proxy]] : [];
  });
  return {
    LANG: "C",
    LC_ALL: "C",
    LARKSUITE_CLI_CONFIG_DIR: configRoot,
    HOME: homedir(),
    ...Object.fromEntries(proxies),
  };
}
