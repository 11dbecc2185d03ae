// What the user has typed and not sent, by project, with a rewriting that waits for their decision. A reload of the window
// brings it back.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import type { Proposal } from "../tools/tools.ts";
import type { Workbench } from "./workbench.ts";

const KEY = "corvanta.image-to-ui-texts";
const MOST_KEPT = 20;

interface TypedTexts {
  requirement: string;
  /** Where the requirement stands. */
  mode: Workbench["mode"];
  instruction: string;
  assetPrompt: string;
  proposal: Proposal | null;
}

const none = { requirement: "", instruction: "", assetPrompt: "", proposal: null };

/** A new project has no id yet. */
const keyOf = ({ isRefinable, document }: Workbench): string => (isRefinable && document?.id) || "new";

const readAll = (): Record<string, TypedTexts> => {
  const stored = readStoredJson(KEY);
  return isRecord(stored) ? (stored as Record<string, TypedTexts>) : {};
};

const lastKept = new WeakMap<Workbench, string>();

/** Called at every drawing, so that no way to change a text can forget it. */
export function keepTypedTexts(workbench: Workbench): void {
  const { requirement, mode, tools } = workbench;
  const { instruction, assetPrompt } = tools;
  const proposal = tools.proposal?.answer ? tools.proposal : null;
  const texts: TypedTexts = { requirement, mode, instruction, assetPrompt, proposal };
  const key = keyOf(workbench);
  const written = JSON.stringify([key, texts]);
  if (lastKept.get(workbench) === written) return;
  lastKept.set(workbench, written);
  const { [key]: _, ...others } = readAll();
  const isEmpty = !requirement && !instruction && !assetPrompt && !proposal;
  const entries = [...Object.entries(others), ...(isEmpty ? [] : [[key, texts] as const])];
  writeStoredJson(KEY, Object.fromEntries(entries.slice(-MOST_KEPT)));
}

export const typedRequirement = (documentId: string): string => readAll()[documentId]?.requirement ?? "";

/** For a project that has just been opened, before it is drawn. */
export function restoreTypedTexts(workbench: Workbench): void {
  const kept = readAll()[keyOf(workbench)];
  const isKept = isText(kept?.requirement);
  const { requirement, instruction, assetPrompt, proposal } = isKept ? kept : none;
  if (workbench.isRefinable) workbench.followUp = requirement;
  else workbench.prompt = requirement;
  if (isKept && !workbench.isRefinable) workbench.mode = kept.mode;
  Object.assign(workbench.tools, { instruction, assetPrompt, proposal });
}
