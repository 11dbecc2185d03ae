/*
 * Answers three requests about a file or folder that an artifact names: what can be done with it,
 * doing one of those things, and reading its text. Each request inspects its target anew, so
 * nothing learnt for a capabilities answer carries over to a later action; the action checks for
 * itself. Inner functions throw on refusal, and the returned service turns that into a closed
 * answer, a failed result or null. Programs, dialogs and the clipboard are reached through the
 * desktop object that is passed in, while files are read and copied directly.
 */
import { createReadStream } from "node:fs";
import { buffer } from "node:stream/consumers";
import type { SystemPrograms } from "../../../desktop/desktop-runtime.ts";
import { isRecord } from "../../../shared/rules.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type {
  ArtifactFileAction,
  ArtifactFileActionResult,
  ArtifactFileCapabilities,
} from "../../../shared/window/artifact-files.ts";
import { decodeText } from "../../core/decode-text.ts";
import { pathRulesOf } from "../../core/path-identity.ts";
import { copyFileAtomic } from "../../core/storage/atomic-file.ts";
import { TEXT_EXTENSIONS } from "../file-types.ts";
import { type InspectedTarget, inspectPath, type TargetRules } from "./inspect-target.ts";
import { availableApps, type DetectedApp } from "./installed-apps.ts";
import type { Launchers } from "./launchers.ts";

/**
 * The launchers' optional methods matter here: a missing `chooseApp` or `openTerminal` is reported
 * as a missing capability, and the matching action throws.
 */
export interface ArtifactDesktop extends TargetRules, Launchers, Pick<SystemPrograms, "openPath" | "revealPath"> {
  installedApps(): DetectedApp[];
  writeClipboardText(text: string): Promise<void>;
  /** Returns undefined when the user cancels. */
  askWhereToSave(startPath: string): Promise<string | undefined>;
}

/** None of these rejects. */
export interface ArtifactFileActionService {
  capabilities(target: unknown): Promise<ArtifactFileCapabilities>;
  perform(request: unknown): Promise<ArtifactFileActionResult>;
  /** Null for what is no text, or too long to show. */
  readText(target: unknown): Promise<string | null>;
}

/**
 * Success is undefined and failure a throw; "cancelled" is the one outcome between them. `appId`
 * arrives unchecked from the request.
 */
type Action = (target: InspectedTarget, appId: unknown) => Promise<"cancelled" | undefined>;

/**
 * The limit is inclusive and holds for copying as well as for `readText`: a file of 1,048,576
 * bytes passes, one of 1,048,577 does not.
 */
const MAX_TEXT_COPY_BYTES = 1024 * 1024;

/**
 * Given for a missing target and also when inspection throws, so the caller can't tell the two
 * apart.
 */
const closed: ArtifactFileCapabilities = {
  exists: false,
  isDirectory: false,
  canCopyText: false,
  canOpenDefault: false,
  apps: [],
  canChooseOtherApp: false,
  canOpenTerminal: false,
};

export function createArtifactFileActionService(desktop: ArtifactDesktop): ArtifactFileActionService {
  // Both the list shown and the check in "open-with" come from here, so an id is accepted only if
  // it would be listed for this target at that moment.
  const appsFor = (target: InspectedTarget) => availableApps(desktop.installedApps(), target, desktop.platform);
  const chooserFor = (target: InspectedTarget) =>
    target.isDirectory || target.isProgram ? undefined : desktop.chooseApp;

  const actions: Record<ArtifactFileAction, Action> = {
    async "open-default"({ path, isProgram }) {
      if (isProgram) throw new Error("Opening executable or script artifacts is not allowed");
      // A truthy answer from `openPath` means failure, the reverse of `revealPath` below.
      if (await desktop.openPath(path)) throw new Error("The operating system could not open this artifact");
    },
    async "open-with"(target, appId) {
      // The request supplies no more than an id to compare; the program to start comes from the
      // detected list.
      const app = appsFor(target).find(({ id }) => id === appId);
      if (!app) throw new Error("Selected application is not available for this artifact");
      await desktop.launchApp(app, target.path);
    },
    async "choose-app"(target) {
      const choose = chooserFor(target);
      if (!choose) throw new Error("Choosing another application is not available for this artifact");
      await choose(target.path);
    },
    async "save-as"({ path, isDirectory }) {
      if (isDirectory) throw new Error("Directories cannot be saved as a file");
      const destination = await desktop.askWhereToSave(path);
      if (!destination) return "cancelled";
      await copyFileAtomic(path, destination);
    },
    async "copy-path"({ path }) {
      await desktop.writeClipboardText(path);
    },
    async "copy-content"(target) {
      const text = await readTextContent(target);
      if (text === null) throw new Error("Artifact content is not safe text to copy");
      await desktop.writeClipboardText(text);
    },
    async reveal({ path }) {
      if (!(await desktop.revealPath(path))) throw new Error("The file manager could not show this artifact");
    },
    async "open-terminal"({ path, isDirectory }) {
      if (!desktop.openTerminal) throw new Error("Opening a terminal is not available on this platform");
      // A file's terminal starts in the folder around it: "/a/b.txt" gives "/a".
      await desktop.openTerminal(isDirectory ? path : pathRulesOf(desktop.platform).dirname(path));
    },
  };

  async function describe(given: unknown): Promise<ArtifactFileCapabilities> {
    const target = await inspectPath(given, desktop);
    if (!target.exists) return closed;
    return {
      exists: true,
      isDirectory: target.isDirectory,
      canCopyText: await canCopyText(target),
      canOpenDefault: !target.isProgram,
      apps: appsFor(target).map(({ id, label }) => ({ id, label })),
      canChooseOtherApp: chooserFor(target) !== undefined,
      canOpenTerminal: desktop.openTerminal !== undefined,
    };
  }

  async function act(request: unknown): Promise<ArtifactFileActionResult> {
    if (!isRecord(request)) throw new Error("Artifact file action request must be an object");
    const target = await inspectPath(request.path, desktop);
    if (!target.exists) throw new Error("Artifact target does not exist");
    const name = String(request.action);
    // A missing action becomes the string "undefined" and fails here. The test for an own key also
    // keeps inherited names such as "toString" from being called as actions.
    if (!Object.hasOwn(actions, name)) throw new Error("Unknown artifact file action");
    const outcome = await actions[name as ArtifactFileAction](target, request.appId);
    return outcome === "cancelled" ? { ok: false, cancelled: true } : { ok: true };
  }

  return {
    capabilities: (target) => describe(target).catch(() => closed),
    perform: (request) => act(request).catch(resultError),
    readText: async (given) => {
      try {
        const bytes = await readSmallFile(await inspectPath(given, desktop));
        // Unlike copying, this looks at no extension and isn't limited to UTF-8. `??` lets an
        // empty text through as "", where `||` would make it null.
        return (bytes && decodeText(bytes)?.text) ?? null;
      } catch {
        return null;
      }
    },
  };
}

function resultError(error: unknown): ArtifactFileActionResult {
  return { ok: false, message: errorMessage(error) };
}

/**
 * Finds out by really reading and decoding the file. A failure counts as no, or one unreadable
 * file would turn the whole capabilities answer into `closed`.
 */
function canCopyText(target: InspectedTarget): Promise<boolean> {
  return readTextContent(target).then(
    (text) => text !== null,
    () => false,
  );
}

/** Returns null for anything but a small text file; throws when its bytes are not UTF-8. */
async function readTextContent(target: InspectedTarget): Promise<string | null> {
  const bytes = TEXT_EXTENSIONS.has(target.extension) ? await readSmallFile(target) : null;
  return bytes && new TextDecoder("utf-8", { fatal: true }).decode(bytes);
}

async function readSmallFile({ path, exists, isDirectory, size }: InspectedTarget): Promise<Buffer | null> {
  if (!exists || isDirectory || size > MAX_TEXT_COPY_BYTES) return null;
  // One byte beyond the limit tells that the file has grown since it was inspected.
  const bytes = await buffer(createReadStream(path, { end: MAX_TEXT_COPY_BYTES }));
  // A zero byte marks the content as binary, which also rules out UTF-16 text with Latin letters.
  // An empty file passes as an empty buffer, which is truthy and so decodes to "".
  return bytes.length > MAX_TEXT_COPY_BYTES || bytes.includes(0) ? null : bytes;
}
