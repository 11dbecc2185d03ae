import type { LlmWikiSnapshot } from "../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceNormalizerSnapshot } from "../../../shared/knowledge/sources.ts";
import type { PanelServices } from "../panel.ts";
import { type AskState, createAskState } from "./ask/ask-state.ts";
import { createLibraryState, type LibraryState } from "./library/library-state.ts";
import { type FailureKey, failureLead, type Status } from "./status-texts.ts";

export type WorkspaceTab = "ask" | "library";

/** The panel's whole state. Actions change it and then call `draw`, or `say`, which draws; views only read it. */
export class Workspace {
  /** Null before the first read. */
  snapshot: LlmWikiSnapshot | null = null;
  sourceSnapshot: LlmWikiSourceNormalizerSnapshot | null = null;
  isReading = false;
  tab: WorkspaceTab = "ask";
  isOpen = false;
  status: Status = ["waiting"];
  /** The host's words for the failure that the status names. */
  failureReason: string | null = null;
  readonly ask: AskState = createAskState();
  readonly library: LibraryState = createLibraryState();
  readonly page: PanelServices;
  readonly root: HTMLElement;
  readonly draw: () => void;

  constructor(page: PanelServices, root: HTMLElement, draw: () => void) {
    this.page = page;
    this.root = root;
    this.draw = draw;
  }

  say(...status: Status): void {
    this.status = status;
    this.failureReason = null;
    this.draw();
  }

  succeed(...status: Status): void {
    this.page.clearError();
    this.say(...status);
  }

  fail(failure: FailureKey, error: unknown): void {
    this.status = [failure];
    this.failureReason = this.page.reportError(failureLead(failure), error);
    this.draw();
  }

  focus(selector: string): void {
    this.root.querySelector<HTMLElement>(selector)?.focus();
  }

  /** Stores both snapshots, or neither if one read fails. */
  async readSnapshots(): Promise<void> {
    const { api } = this.page;
    this.isReading = true;
    this.draw();
    try {
      [this.snapshot, this.sourceSnapshot] = await Promise.all([
        api.getLlmWikiSnapshot(),
        api.getLlmWikiSourceNormalizerSnapshot(),
      ]);
    } finally {
      this.isReading = false;
    }
  }
}
