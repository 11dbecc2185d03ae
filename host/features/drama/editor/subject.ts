// Hands finished films to an outside video editor on the user's machine.
import { dramaEditorMembers } from "../../../../bridge/channels/drama.ts";
import type { DramaEditorHandoffState } from "../../../../shared/drama/delivery-records.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { RunningProgram } from "../../../core/programs/start-program.ts";
import { ifSavable } from "../../../core/storage/when-saved.ts";
import type { Subject } from "../../../subject.ts";
import { ensureDravelle } from "./ensure-editor.ts";
import { handoffPromptCorvantaDramaEditor } from "./hand-off.ts";

/**
 * Of these three, only the hand-offs are written by `save` and read by `restore`. The busy
 * projects and the process start out empty each time the state is created.
 */
export interface DramaEditorState {
  /** By the id of the project. */
  readonly dramaEditorHandoffs: Map<string, DramaEditorHandoffState>;
  /** The projects whose hand-off is running. */
  readonly dramaEditorBusy: Set<string>;
  /** The editor, when the host has started it. */
  dravelleProcess: RunningProgram | null;
}

const operations = { ensureDravelle, handoffPromptCorvantaDramaEditor };

export const dramaEditor: Subject<DramaEditorState, typeof operations> = {
  operations,
  createState: () => ({ dramaEditorHandoffs: new Map(), dramaEditorBusy: new Set(), dravelleProcess: null }),
  save: { promptCorvantaDramaEditorHandoffs: (host) => Object.fromEntries(host.dramaEditorHandoffs) },
  // Turns the object written by `save` back into map entries. An entry that fails `isHandoff` is
  // left out while the others still load, and a document without the member restores nothing.
  restore(host, stored) {
    const states = stored.document.promptCorvantaDramaEditorHandoffs;
    for (const [projectId, state] of Object.entries(isRecord(states) ? states : {})) {
      if (isHandoff(state)) host.dramaEditorHandoffs.set(projectId, state);
    }
  },
  // Only the hand-off is answered here; `ensureDravelle` remains an operation on the host.
  answer(door, host) {
    door.answer(dramaEditorMembers, {
      handoffPromptCorvantaDramaEditor: ifSavable(host, host.handoffPromptCorvantaDramaEditor),
    });
  },
  dispose: {
    // The reference is cleared along with the kill, so nothing later takes the ended process for a
    // running one.
    others(host) {
      host.dravelleProcess?.kill();
      host.dravelleProcess = null;
    },
  },
};

/**
 * Checks the form alone: `phase` has to be text, but isn't compared with the known phases.
 */
function isHandoff(state: unknown): state is DramaEditorHandoffState {
  if (!isRecord(state)) return false;
  const { baseUrl, phase, deliveryUri, uploaded } = state;
  return [baseUrl, phase, deliveryUri].every(isText) && Array.isArray(uploaded) && uploaded.every(isRecord);
}
