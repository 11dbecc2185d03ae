/*
 * Builds the palette's entries from three sources and filters them by the query in the shared
 * state. Each source is mapped to the same shape, whose `run` holds the action, so the palette can
 * start an entry without knowing its kind. Nothing is kept between calls: the state is read again
 * each time, so the offer follows the session, the threads and the plugin registry. Filtering
 * keeps the order of the sources, except that a command typed by its exact name moves to the
 * front.
 */
import { commandWorkspaceKey } from "../../../../shared/paths.ts";
import { commandTexts } from "../../../../shared/session/commands/command-texts.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import type { PluginEntry } from "../../../../shared/session/workbench-records.ts";
import { isAppIncluded } from "../../../../shared/skills/apps-not-included.ts";
import { shownPlugin } from "../../../texts/catalog-texts.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { render } from "../../render.ts";
import { projectedRecentSessions } from "../../selectors.ts";
import { sidebarProjects } from "../../sidebar/arrange/projects.ts";
import { lifecycleLabel, threadTitle } from "../../sidebar/arrange/thread-labels.ts";
import { state } from "../../state.ts";
import { isWelcomeSession } from "../../threads/new-thread.ts";
import { openThreadToType } from "../../threads/open-thread.ts";
import { openSecondarySurface } from "../navigation.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";
import { COMMAND_SURFACE_ACTIONS, type CommandSurfaceAction, runCommandSurfaceAction } from "./slash-commands.ts";

export interface PaletteEntry {
  /**
   * For a command this is also the key into commandTexts, which otherNames relies on. Threads and
   * plugins get a prefix, so that their ids can't collide with each other.
   */
  key: string;
  title: string;
  detail: string;
  group: "Commands" | "Desktop" | "Threads" | "Plugins";
  run(): unknown;
}

/** All that the command palette offers: commands, then threads, then plugins. */
export function commandPaletteEntries(): PaletteEntry[] {
  // Project paths and thread folders both go through commandWorkspaceKey, since the lookup needs
  // the same form on both sides. A folder without a project yields undefined.
  const projects = new Map(sidebarProjects(true).map(({ path, name }) => [commandWorkspaceKey(path), name]));
  return [
    ...COMMAND_SURFACE_ACTIONS.filter(({ kind }) => kind === "local" || hasThread()).map(commandEntry),
    ...projectedRecentSessions().map((thread) =>
      threadEntry(thread, projects.get(commandWorkspaceKey(thread.workspacePath))),
    ),
    ...neighbours
      .socialSourcePluginCatalog(state.pluginRegistry?.plugins ?? [])
      .map(shownPlugin)
      .map(pluginEntry),
  ];
}

/**
 * Commands of the kind "backend" need a thread to be sent to, so they are left out while there is
 * no session or only the welcome one.
 */
const hasThread = (): boolean => state.session !== null && !isWelcomeSession(state.session);

const commandEntry = (action: CommandSurfaceAction): PaletteEntry => ({
  key: action.key,
  title: `${action.title} (${action.command})`,
  detail: action.detail,
  group: action.kind === "backend" ? "Commands" : "Desktop",
  run: () => runCommandSurfaceAction(action),
});

/**
 * An undefined project falls back to the thread's own workspace name through the default value. If
 * the name is empty, the general text for a workspace stands in.
 */
const threadEntry = (thread: RecentSessionSummary, project = thread.workspaceName): PaletteEntry => ({
  key: `session-${thread.id}`,
  title: threadTitle(thread) || t("contextThread"),
  detail: detailOf(
    project || t("palette.workspace"),
    formatSessionTime(thread.updatedAt),
    lifecycleLabel(thread.lifecycleState, thread.isCancelled),
  ),
  group: "Threads",
  run: () => openThreadToType(thread.id),
});

const pluginEntry = ({ id, name, status, description }: PluginEntry): PaletteEntry => ({
  key: `plugin-${id}`,
  title: name,
  detail: detailOf(availabilityOf(id, status), description),
  group: "Plugins",
  // The render comes last, so that it sees both the selected plugin and the opened surface.
  run() {
    state.selectedPluginId = id;
    openSecondarySurface("skills");
    render();
  },
});

/**
 * An enabled plugin that is included yields an empty string, which detailOf drops, so that its
 * description stands alone without a separator.
 */
function availabilityOf(pluginId: string, status: PluginEntry["status"]): string {
  if (status !== "enabled") return t(`palette.plugin.${status}`);
  return isAppIncluded(pluginId) ? "" : t("palette.notIncluded");
}

/** A thread in which nothing was asked yet has no time. */
const detailOf = (...parts: string[]): string => parts.filter(Boolean).join(" | ");

/** The entries in which the query stands, in whichever language the user knows a command by. */
export function matchingPaletteEntries(): PaletteEntry[] {
  const query = state.commandPaletteQuery.trim().toLowerCase();
  if (!query) return commandPaletteEntries();
  // A leading slash is taken off and put back, so "new" and "/new" both name the title that ends
  // in "(/new)", while "ne" names none. The query is in lower case and the title is compared as it
  // stands, so this relies on commands being written in lower case.
  const isNamed = ({ title }: PaletteEntry) => title.endsWith(`(/${query.replace(/^\//, "")})`);
  // The texts are joined with blanks before the search, so a query may run from the end of one
  // into the next. The sort is stable: a named entry counts 1 and comes first, and the others keep
  // their order.
  return commandPaletteEntries()
    .filter(({ key, title, detail, group }) =>
      [title, detail, group, t(`palette.${group}`), ...otherNames(key)].join(" ").toLowerCase().includes(query),
    )
    .sort((left, right) => Number(isNamed(right)) - Number(isNamed(left)));
}

/**
 * A key that has no texts in the table, as with threads and plugins, adds nothing to the search.
 */
function otherNames(key: string): string[] {
  return key in commandTexts ? Object.values(commandTexts[key as keyof typeof commandTexts]) : [];
}
