import type {
  AgendaCloseoutAction,
  AgendaCloseoutActionKind,
  AgendaCloseoutPreview,
  AgendaCloseoutResult,
} from "../../../../shared/agenda/closeout.ts";
import type { AgendaItem, AgendaRemoteCreateTarget } from "../../../../shared/agenda/item.ts";
import type { AgendaCard } from "../../../../shared/agenda/snapshot.ts";
import type { AgendaView, BacklogFilter, BacklogGroup } from "./backlog-filter.ts";
import type { AgendaConflictView } from "./controller.ts";
import type { AgendaEditorFields } from "./editor-fields.ts";
import type { TimeErrors } from "./validate-times.ts";

export interface AgendaEditorState {
  /** Null for a new item. */
  card: AgendaItem | null;
  /** The day on which a new item is placed. */
  date: string | null;
  original: AgendaEditorFields;
  draft: AgendaEditorFields;
  nextAvailable: boolean;
  saveTarget: AgendaItem["source"];
  /** Where a new or local task would be created in Feishu; absent while no account is connected. */
  syncTarget: AgendaRemoteCreateTarget | undefined;
  /** Shown in place of the subtitle. */
  syncMessage: "saving" | "syncing" | "synced" | "stale" | "keptLocally" | null;
  errors: TimeErrors;
}

export const isRemoteSave = ({ card, saveTarget }: AgendaEditorState): boolean =>
  card?.source === "feishu_task" || saveTarget === "feishu_task";

export const canChooseSaveTarget = (item: AgendaItem | null): boolean =>
  !item || (item.source === "local" && item.agendaType === "task");

/** What the user asked for while the draft had changes. */
export type AgendaDiscardConfirm = "close" | "new" | "next" | "delete";

export interface CloseoutChoice {
  item: AgendaCard;
  kind: AgendaCloseoutActionKind;
  /** The entry of the row's time field. */
  time: string;
  /** A submission was refused because this row has no time. */
  isIncomplete: boolean;
}

export interface AgendaCloseoutState {
  preview: AgendaCloseoutPreview;
  choices: CloseoutChoice[];
  /** How many of the actions that are being applied are done. */
  progress?: { done: number; total: number } | undefined;
  applied?: { actions: AgendaCloseoutAction[]; result: AgendaCloseoutResult };
}

export interface Reminder {
  itemId: string;
  occurrenceId: string;
}

/** Several may be set, as a confirmation and the editor that asked for it; only one is shown. */
export interface AgendaOverlays {
  editorDiscardConfirm: AgendaDiscardConfirm | null;
  editorRefreshConfirm: boolean;
  editorDeleteConfirm: AgendaItem | null;
  completionConfirm: AgendaCard | null;
  editorLoading: Pick<AgendaCard, "title"> | null;
  editor: AgendaEditorState | null;
  closeout: AgendaCloseoutState | null;
  conflict: AgendaConflictView | null;
  connectionPrompt: boolean;
}

export const noOverlays: Readonly<AgendaOverlays> = {
  editorDiscardConfirm: null,
  editorRefreshConfirm: false,
  editorDeleteConfirm: null,
  completionConfirm: null,
  editorLoading: null,
  editor: null,
  closeout: null,
  conflict: null,
  connectionPrompt: false,
};

/** The overlay that is shown: the first of `noOverlays` that is set. */
export const topOverlay = (overlays: AgendaOverlays): keyof AgendaOverlays | undefined =>
  (Object.keys(noOverlays) as (keyof AgendaOverlays)[]).find((name) => overlays[name]);

export interface AgendaPanelState extends AgendaOverlays {
  activeView: AgendaView;
  selectedWeekDate: string | null;
  backlogFilter: BacklogFilter;
  expandedGroups: readonly BacklogGroup[];
  /** The items that the user has ticked off and the host hasn't stored yet. */
  completing: readonly string[];
  loading: boolean;
  sourceConnecting: boolean;
  error: string | null;
  reminder: Reminder | null;
}

export const createPanelState = (): AgendaPanelState => ({
  ...noOverlays,
  activeView: "today",
  selectedWeekDate: null,
  backlogFilter: { search: "", source: "all" },
  expandedGroups: [],
  completing: [],
  loading: false,
  sourceConnecting: false,
  error: null,
  reminder: null,
});
