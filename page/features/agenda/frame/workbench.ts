/*
 * Draws the whole agenda window from a snapshot and the panel's state, and keeps nothing between
 * renders. `renderAgendaWorkbench` lays out the head, the tabs, the active view and the planner
 * rail, and puts at most one dialog on top of them. Values flow down through `options`; what the
 * user does comes back through the `on` handlers or through the action names on plain buttons. The
 * view and the rail sit behind `guard`, so they are drawn again only when one of the listed inputs
 * is a different value, while the head, the notices and the dialog are drawn on every render.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { keyed } from "lit-html/directives/keyed.js";
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { offsetMinutes } from "../../../../shared/zoned-time.ts";
import { segmentedChoice } from "../../../controls/choice.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import { tabList } from "../../../controls/panels/tabs.ts";
import { currentLanguage, defineTexts } from "../../../texts/texts.ts";
import type { AgendaView, BacklogFilter } from "../model/backlog-filter.ts";
import { withCompletedCards } from "../model/entries.ts";
import { type AgendaPanelState, topOverlay } from "../model/panel-state.ts";
import { type CloseoutHandlers, renderCloseout } from "../sheets/closeout.ts";
import { renderConflict } from "../sheets/conflict.ts";
import { type FeishuSources, renderSourceSheet } from "../sheets/connections.ts";
import { type EditorHandlers, renderEditor, renderEditorLoading } from "../sheets/editor.ts";
import {
  renderCompletionDialog,
  renderEditorDeleteDialog,
  renderEditorDiscardDialog,
  renderEditorRefreshDialog,
} from "../sheets/editor-dialogs.ts";
import { iconButton } from "../sheets/sheet.ts";
import { renderBacklog } from "../views/backlog.ts";
import { renderPlannerRail } from "../views/planner-rail.ts";
import { emptyView } from "../views/rows.ts";
import { renderToday } from "../views/today.ts";
import { renderWecomReadonlyTasks } from "../views/wecom-tasks.ts";
import { renderWeek } from "../views/week.ts";
import { floatingNotices, quarantineNotice } from "./notices.ts";
import {
  renderFeishuHealth,
  renderFeishuStatus,
  renderWecomConnectionStatus,
  renderWecomHealth,
  sourceHealthSummary,
} from "./source-status.ts";

const t = defineTexts({
  title: { "zh-CN": "日程助手", "en-US": "Agenda" },
  subtitle: { "zh-CN": "今天的会议、事项与外勤安排", "en-US": "Today's meetings, tasks and visits" },
  beijingTime: { "zh-CN": "所有时间均为北京时间", "en-US": "All times are Beijing time" },
  mode: { "zh-CN": "助手模式", "en-US": "Assistant mode" },
  agenda: { "zh-CN": "日程", "en-US": "Agenda" },
  field: { "zh-CN": "外勤", "en-US": "Field" },
  refresh: { "zh-CN": "刷新日程", "en-US": "Refresh the agenda" },
  back: { "zh-CN": "返回插件列表", "en-US": "Back to the apps" },
  views: { "zh-CN": "日程视图", "en-US": "Agenda views" },
  today: { "zh-CN": "今日", "en-US": "Today" },
  week: { "zh-CN": "本周", "en-US": "This week" },
  backlog: { "zh-CN": "待办", "en-US": "Tasks" },
  quickAdd: { "zh-CN": "添加待办", "en-US": "Add a task" },
  quickAddHint: { "zh-CN": "添加待办，按回车保存", "en-US": "Add a task and press Enter" },
  updating: { "zh-CN": "正在更新日程", "en-US": "Updating the agenda" },
  loading: { "zh-CN": "正在整理日程", "en-US": "Loading your agenda" },
  idle: { "zh-CN": "准备你的今天", "en-US": "Get your day ready" },
});

/**
 * `now` is handed in as ISO text, so that every part of one render goes by the same moment.
 */
export interface AgendaWorkbenchOptions extends AgendaPanelState, FeishuSources {
  now: string;
  isRefreshing: boolean;
}

/** For the controls that carry a value. A plain button names its action in `data-agenda-action` instead. */
export interface WorkbenchHandlers extends EditorHandlers, CloseoutHandlers {
  chooseView(view: AgendaView): void;
  setBacklogFilter(changes: Partial<BacklogFilter>): void;
  openFieldMode(): void;
  close(): void;
}

/**
 * The values double as text keys and as `AgendaView`, so a new view needs a label in `t` and an
 * entry in the table of `view`.
 */
const views = ["today", "week", "backlog"] as const;
const modes = ["agenda", "field"] as const;

/**
 * The snapshot is null until the first load succeeds. The frame is drawn all the same, with a
 * placeholder in place of the view, so that the tabs and the connection buttons can be used at
 * once.
 */
export function renderAgendaWorkbench(
  snapshot: AgendaSnapshot | null,
  options: AgendaWorkbenchOptions,
  on: WorkbenchHandlers,
): TemplateResult {
  const { activeView, loading, isRefreshing, completing, reminder, error } = options;
  // Undefined when no dialog is open. The value also keys the dialog's DOM, so changing from one
  // dialog to another builds fresh elements and no field keeps what was typed in the last.
  const overlay = topOverlay(options);
  // The window renders often, and the editor at every key: the lists are drawn only when what they show has changed.
  const listed = [snapshot, completing, currentLanguage()];
  // `guard` compares these by identity. A filter or a set of groups that is changed in place would
  // not show, so each change has to bring a new object. The time is cut to the minute: 09:30:12
  // and 09:30:47 give the same key, and the lists rest until 09:31. The handlers aren't listed, so
  // a guarded view keeps those it was last drawn with.
  const viewed = [
    activeView,
    options.selectedWeekDate,
    options.backlogFilter,
    options.expandedGroups,
    options.now.slice(0, 16),
  ];
  // A function, so that the cards being completed are worked in only when a guard really draws.
  // Null passes through, which the rail has to accept; the view is asked for only once there is a
  // snapshot.
  const shownSnapshot = () => snapshot && withCompletedCards(snapshot, completing);
  const tabs = views.map((value) => ({ value, label: t(value) }));

  // `inert` takes the whole underlay out of focus and clicks while a dialog is open. The dialog
  // therefore has to be its sibling and not its child, or it would be dead as well. An error is
  // also kept out of the floating notices for that time.
  return html`<div class="agenda-underlay" ?inert=${overlay !== undefined}>
      ${head(options, on)}
      <div class="agenda-layout" aria-busy=${loading}>
        <div class="agenda-main">
          <div class="agenda-bar">
            ${tabList({ name: "agenda", label: t("views"), value: activeView, options: tabs, choose: on.chooseView })}
            ${renderQuickAdd()}${(loading || isRefreshing) && snapshot ? html`<div role="status">${progressBar(t("updating"))}</div>` : nothing}
          </div>
          ${keyed(
            activeView,
            html`<div class="panel-body agenda-view" role="tabpanel" aria-labelledby="agenda-tab-${activeView}">
              ${snapshot ? guard([...listed, ...viewed], () => view(shownSnapshot()!, options, on)) : placeholder(loading)}
            </div>`,
          )}
          <p class="agenda-summary" aria-hidden="true">${sourceHealthSummary(snapshot)}</p>
          ${floatingNotices({ reminder, error: overlay ? null : error }, snapshot)}
        </div>
        ${guard(listed, () => renderPlannerRail(shownSnapshot()))}
      </div>
    </div>
    ${
      overlay
        ? html`<div class="agenda-modal-layer" data-agenda-modal-layer>${keyed(overlay, modal(snapshot, options, on))}</div>`
        : nothing
    }`;
}

function head({ connections, loading, now }: AgendaWorkbenchOptions, on: WorkbenchHandlers): TemplateResult {
  // `getTimezoneOffset` counts minutes west of UTC, hence the minus. A computer at UTC+8 gives
  // -480, which becomes 480 and equals Beijing's offset; one at UTC+1 gives 60, and the subtitle
  // then says which time is shown. Offsets are compared and not zone names, so another zone at the
  // same offset needs no hint.
  const isElsewhere = -new Date(now).getTimezoneOffset() !== offsetMinutes(Date.parse(now), AGENDA_TIMEZONE);
  // The value is fixed to "agenda" below, since this window is that mode. The one change a user
  // can make is to the field mode, so the handler needs no argument.
  const options = modes.map((value) => ({ value, label: t(value) }));
  return panelHead({
    title: t("title"),
    subtitle: t(isElsewhere ? "beijingTime" : "subtitle"),
    icon: "calendar-event",
    helpPage: "agenda",
    tools: html`${renderFeishuStatus(connections, loading)}${renderWecomConnectionStatus(connections, loading)}
      ${segmentedChoice({ label: t("mode"), value: "agenda", options, choose: on.openFieldMode })}
      ${iconButton("refresh", "refresh", t("refresh"), loading)}${iconButton("close", "arrow-left", t("back"))}`,
    close: on.close,
  });
}

/** It stays enabled while the panel loads, so that a list can be typed without a pause. */
const renderQuickAdd = () =>
  html`<form class="agenda-quick-add" data-agenda-quick-add>
    ${icon("plus")}<input class="input" autocomplete="off" aria-label=${t("quickAdd")} placeholder=${t("quickAddHint")} />
  </form>`;

/**
 * Stands in only while there is no snapshot. A later refresh leaves the old lists in place and
 * shows the progress bar instead.
 */
const placeholder = (loading: boolean) =>
  html`<div aria-live="polite">${emptyView("calendar-event", t(loading ? "loading" : "idle"))}</div>`;

function view(snapshot: AgendaSnapshot, options: AgendaWorkbenchOptions, on: WorkbenchHandlers): unknown {
  const { activeView, selectedWeekDate, backlogFilter, expandedGroups, now } = options;
  // The entries are functions, so only the active view is built. Plain values would draw all three
  // each time.
  const content = {
    today: () => renderToday(snapshot, now),
    week: () => renderWeek(snapshot, selectedWeekDate, now),
    backlog: () => renderBacklog(snapshot, backlogFilter, expandedGroups, on.setBacklogFilter),
  }[activeView]();
  // The quarantine and Feishu notices stand above the content, those of WeCom below it and next to
  // its read-only tasks.
  return [
    quarantineNotice(snapshot),
    renderFeishuHealth(snapshot),
    content,
    renderWecomHealth(snapshot),
    renderWecomReadonlyTasks(snapshot, activeView, backlogFilter),
  ];
}

/** In the order of `topOverlay`. */
function modal(
  snapshot: AgendaSnapshot | null,
  options: AgendaWorkbenchOptions,
  on: WorkbenchHandlers,
): TemplateResult {
  // More than one of these can be set at once, and the first wins. The confirmations come before
  // the editor, because they ask about an editor that may still be open beneath; tested later,
  // they would stay hidden behind it.
  if (options.editorDiscardConfirm) return renderEditorDiscardDialog(options.editorDiscardConfirm, options);
  if (options.editorRefreshConfirm) return renderEditorRefreshDialog(options);
  if (options.editorDeleteConfirm) return renderEditorDeleteDialog(options.editorDeleteConfirm, options);
  if (options.completionConfirm) return renderCompletionDialog(options.completionConfirm, options);
  if (options.editorLoading) return renderEditorLoading(options.editorLoading, options);
  if (options.editor) return renderEditor(options.editor, options, on);
  if (options.closeout) return renderCloseout(options.closeout, options, on);
  if (options.conflict) return renderConflict(options.conflict, options);
  // Needs no test: the caller asks for a dialog only if `topOverlay` named one, and this is the
  // one that is left. `options` goes in twice, once for the sources and once for the panel's
  // state.
  return renderSourceSheet(options, snapshot, options);
}
