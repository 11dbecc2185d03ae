import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import type { PanelServices } from "../panel.ts";
import { createFocusKeeper, type FocusKeeper } from "./frame/focus.ts";
import { type AgendaController, createAgendaWorkbenchController } from "./model/controller.ts";
import { formatAgendaErrorMessage } from "./model/failure-text.ts";
import { type AgendaOverlays, type AgendaPanelState, createPanelState, noOverlays } from "./model/panel-state.ts";
import { t } from "./texts.ts";

/** What the panel needs of the window beyond the services of every panel. */
export interface AgendaWindow {
  isDebugLogOn(): boolean;
  manageWecom(): void;
}

/** What the panel's handlers share: its state, the way to the host, and the means to wait for it. */
export class Agenda {
  readonly state = createPanelState();
  readonly root: HTMLElement;
  readonly page: PanelServices;
  readonly window: AgendaWindow;
  readonly render: () => void;
  readonly controller: AgendaController;
  readonly focus: FocusKeeper;
  /** Keeps a late response from reopening or changing a sheet that the user has left. */
  readonly overlayRequests = createLatestOnlyGuard();
  /** Keeps a save from going on after its check of the Feishu account if the user has typed since. */
  readonly accountChecks = createLatestOnlyGuard();
  #runningOperations = 0;

  constructor(root: HTMLElement, page: PanelServices, window: AgendaWindow, render: () => void) {
    this.root = root;
    this.page = page;
    this.window = window;
    this.render = render;
    this.focus = createFocusKeeper(root);
    const api = { ...page.api, agendaGetConnections: page.preflights.reads.agendaGetConnections };
    this.controller = createAgendaWorkbenchController(api, () => new Date().toISOString());
  }

  get isShown(): boolean {
    return !this.page.whileShown().aborted;
  }

  /** Known once the connections have been read. */
  get isFeishuMissing(): boolean {
    return this.page.preflights.reads.missing.has("feishu");
  }

  change(changes: Partial<AgendaPanelState>): void {
    Object.assign(this.state, changes);
    this.render();
  }

  /** Closes every overlay, drops what they waited for, and opens the given one. */
  showOverlay(overlay: Partial<AgendaOverlays>): void {
    this.accountChecks.invalidate();
    this.overlayRequests.invalidate();
    this.change({ ...noOverlays, error: null, ...overlay });
  }

  closeOverlays(): void {
    this.showOverlay({});
  }

  /** Runs a step under the loading state. A failure becomes the error line, led by `context`; it never rejects. */
  async runMutation(step: () => Promise<unknown>, context = t("failed")): Promise<void> {
    this.#runningOperations++;
    this.change({ loading: true, error: null });
    try {
      await step();
    } catch (error) {
      this.state.error = formatAgendaErrorMessage(context, error);
    } finally {
      this.change({ loading: --this.#runningOperations > 0 });
    }
  }

  /** Like `runMutation`, for a step whose result is shown in an overlay, unless the user has left that by then. */
  runForOverlay<Result>(
    step: () => Promise<Result>,
    show: (result: Result) => unknown,
    context?: string,
  ): Promise<void> {
    const isCurrent = this.overlayRequests.begin();
    return this.runMutation(async () => {
      const result = await step();
      if (isCurrent()) await show(result);
    }, context);
  }
}
