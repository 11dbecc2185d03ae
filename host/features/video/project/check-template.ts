/*
 * Decides whether a project template may be used with a given runtime. The texts are first
 * normalised and matched by digest against the runtime's own file list, and only then parsed and
 * compared with the pinned packages, scripts and registries. A mismatch at one of these steps ends
 * in refuse, which throws, so a returned template has passed them all.
 */
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { sha256OfText } from "../files/text-digest.ts";
import { type RuntimeArtifact, RuntimeEntrypoints } from "../runtime/manifest.ts";
import {
  isRuntimeIdentity,
  PINNED_PACKAGES,
  REMOTION_VERSION,
  TEMPLATE_FILES,
  TEMPLATE_SCRIPTS,
} from "../runtime/pins.ts";

export interface ProjectTemplate {
  protocolVersion: string;
  packageJson: string;
  packageLock: string;
  thirdPartyNotices: string;
}

export interface TemplateDigests {
  packageJsonSha256: string;
  packageLockSha256: string;
  thirdPartyNoticesSha256: string;
}

/**
 * Tested on raw JSON text, where one backslash is written as two, so an escaped backslash is
 * enough for a match. Case is ignored.
 */
const LOCAL_PATH = /\bfile:|[a-z]:\\|\\\\|\/Users\/|\/home\//i;

/**
 * Typed as never, so the compiler narrows values after a failed check, and a call can stand on the
 * right of `??`.
 */
function refuse(what: string): never {
  throw new Error(`Video Corvanta project template ${what}`);
}

const isSame = (one: unknown, other: unknown) => canonicalJson(one) === canonicalJson(other);
/**
 * "a" becomes "a\n" and "a\n" stays as it is, so a lost final line break doesn't alter the digest.
 */
const withFinalLineBreak = (text: string) => (text.endsWith("\n") ? text : `${text}\n`);

/**
 * Compares both groups as a whole, so an extra package fails just as a missing one or another
 * version does.
 */
const hasPinnedPackages = ({ dependencies, devDependencies }: Record<string, unknown>) =>
  isSame({ dependencies, devDependencies }, PINNED_PACKAGES);

export const templateDigests = (template: ProjectTemplate): TemplateDigests => ({
  packageJsonSha256: sha256OfText(template.packageJson),
  packageLockSha256: sha256OfText(template.packageLock),
  thirdPartyNoticesSha256: sha256OfText(template.thirdPartyNotices),
});

/** Returns the normalised texts, if they are the verified runtime's and pin exactly the expected packages. */
export function validateTemplate(
  given: ProjectTemplate,
  identity: RuntimeArtifact,
  trustedRegistries: readonly string[],
): ProjectTemplate {
  // The first test also covers a template that is null or undefined; the later ones run only once
  // it has passed.
  const isWellFormed =
    isRuntimeIdentity(given?.protocolVersion) &&
    [given.packageJson, given.packageLock].every(isText) &&
    isNonBlank(given.thirdPartyNotices);
  if (!isWellFormed) refuse("is malformed");
  const template = {
    protocolVersion: given.protocolVersion,
    packageJson: withFinalLineBreak(given.packageJson),
    packageLock: withFinalLineBreak(given.packageLock),
    thirdPartyNotices: withFinalLineBreak(given.thirdPartyNotices),
  };
  // Digests are taken from the normalised texts, which are also the ones returned. Hashing the
  // given texts would refuse a template that merely lacks its last line break.
  if (!isSame(templateDigests(template), validateTrustedTemplateIdentity(identity, template.protocolVersion))) {
    refuse("identity does not match the verified runtime");
  }
  if (LOCAL_PATH.test(template.packageJson) || LOCAL_PATH.test(template.packageLock)) refuse("contains a local path");

  const description = parseObject(template.packageJson);
  const { lockfileVersion, packages } = parseObject(template.packageLock);
  if (!hasPinnedPackages(description)) refuse("dependencies are invalid");
  if (!isSame(description.scripts, TEMPLATE_SCRIPTS)) refuse("scripts are invalid");
  // The empty key is the lockfile's entry for the project itself.
  if (lockfileVersion !== 3 || !isRecord(packages) || !isRecord(packages[""])) refuse("lockfile is invalid");
  // Flattens the groups into pairs of name and version. Each pinned package must have its own
  // entry directly under node_modules.
  for (const [name, version] of Object.values(PINNED_PACKAGES).flatMap(Object.entries)) {
    assertLockedPackage(packages[`node_modules/${name}`], version, trustedRegistries);
  }
  // The lockfile repeats the project's dependencies, and they must agree with the same pins as
  // package.json does.
  if (!hasPinnedPackages(packages[""])) refuse("package identities do not match");
  return template;
}

function validateTrustedTemplateIdentity(identity: RuntimeArtifact, protocolVersion: string): TemplateDigests {
  const isValid =
    isRuntimeIdentity(identity?.runtimeVersion) &&
    identity.remotionVersion === REMOTION_VERSION &&
    identity.protocolVersion === protocolVersion &&
    identity.kind === "core" &&
    RuntimeEntrypoints.safeParse(identity.entrypoints).success;
  if (!isValid) refuse("trusted identity is invalid");

  // An entry marked as executable doesn't count, even if its path matches. Lower-casing makes the
  // letter case of the listed digest irrelevant.
  const digestOf = (path: string) =>
    identity.entrypoints.find((one) => one.relativePath === path && !one.executable)?.sha256.toLowerCase() ??
    refuse("trusted identity is incomplete");
  return {
    packageJsonSha256: digestOf(TEMPLATE_FILES.packageJson),
    packageLockSha256: digestOf(TEMPLATE_FILES.packageLock),
    thirdPartyNoticesSha256: digestOf(TEMPLATE_FILES.thirdPartyNotices),
  };
}

function parseObject(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    if (isRecord(value)) return value;
  } catch {
    // Refused below, like any other value that is no object.
  }
  // Stands outside the try, so that the catch doesn't swallow its error.
  return refuse("JSON is invalid");
}

function assertLockedPackage(entry: unknown, version: string, trustedRegistries: readonly string[]): void {
  // A missing entry becomes an empty object, so it fails the version comparison below with the
  // usual refusal instead of a TypeError.
  const { version: locked, integrity, resolved } = isRecord(entry) ? entry : ({} as Record<string, unknown>);
  // The download address must begin with one of the given prefixes. An empty list therefore
  // refuses each package.
  const isTrusted = isText(resolved) && trustedRegistries.some((prefix) => resolved.startsWith(prefix));
  if (locked !== version || !isNonBlank(integrity) || !isTrusted) refuse("lock identity is invalid");
}
