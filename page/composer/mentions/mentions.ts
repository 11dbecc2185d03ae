// The panel that follows "@" and "/" in the composer: what it lists, its keys, and what a choice writes.

import { render as draw } from "lit-html";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { COMMAND_SURFACE_ACTIONS } from "../../shell/chrome/palette/slash-commands.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { shownSkill } from "../../texts/catalog-texts.ts";
import { getComposerCaret, getComposerText, setComposerText } from "../editing/composer-text.ts";
import { bindComposerSkill, registeredSkills } from "../skills/active-skill.ts";
import { availableBounds, inPixels, roomierSide } from "../starter/view/placement.ts";
import { fileReference, findMentionContext, type MentionContext } from "./mention-context.ts";
import { type MentionEntry, pathEntries, slashEntries } from "./mention-entries.ts";
import { mentionOptionId, mentionPanel } from "./mention-panel.ts";
import { closeComposerMentions, rememberMentionPaths } from "./mention-state.ts";

const MAX_RECENT_PATHS = 10;

/**
 * Worked out anew from the text and the caret at each call, so it can't go stale. A dismissal
 * makes it null although the word still stands there.
 */
export function composerMentionContext(): MentionContext | null {
  return state.composerMentionDismissed ? null : findMentionContext(getComposerText(), getComposerCaret().start);
}

/**
 * Filters by the query kept in the state, not by the context's, so updateComposerMentionState must
 * have stored the new query before the list is read.
 */
export function composerMentionEntries(): MentionEntry[] {
  const { composerMentionQuery: query, workspaceContext, executionOutline } = state;
  if (composerMentionContext()?.trigger === "/") {
    return slashEntries({ commands: COMMAND_SURFACE_ACTIONS, skills: registeredSkills().map(shownSkill) }, query);
  }
  const projectPath = draftProjectPath();
  // The scan is of the host's active project, which a thread that is only being started need not work in.
  const samples =
    projectPath === state.bootstrap?.activeProject.path
      ? [
          ...(workspaceContext?.sampleFiles ?? []),
          ...(workspaceContext?.sampleDirectories ?? []),
          ...(executionOutline?.targetFiles.map(({ path }) => ({ path, kind: "file" as const })) ?? []),
        ]
      : [];
  const { recentMentionPaths: recentPaths, composerMentionResults: hostResults } = state;
  return pathEntries({ recentPaths, hostResults, samples, projectPath }, query);
}

/** The folder in which the draft's prompt will work. */
function draftProjectPath(): string {
  // For a thread being started, an empty selection falls back to the default workspace. The result
  // is "" when no path is known.
  const { welcomeThreadPending, welcomeProjectSelectionPath, bootstrap } = state;
  const path = welcomeThreadPending
    ? welcomeProjectSelectionPath || bootstrap?.defaultWorkspacePath
    : bootstrap?.activeProject.path;
  return path ?? "";
}

/**
 * Shared by all updates: each begin makes the earlier ones no longer the latest.
 */
const updates = createLatestOnlyGuard();
let isSearching = false;

/** The caller draws the panel. */
export async function updateComposerMentionState(): Promise<void> {
  // Begun before the context is checked, so that closing the panel also outdates a search still
  // under way.
  const isLatest = updates.begin();
  const context = composerMentionContext();
  if (!context) {
    closeComposerMentions();
    return;
  }
  // A new query starts at the top again; the same query keeps the user's place.
  if (state.composerMentionQuery !== context.query) state.composerMentionSelection = 0;
  state.composerMentionQuery = context.query;
  isSearching = context.trigger === "@";
  // Everything up to this wait runs at once, so the caller can draw the new query and the
  // searching text straight away. A "/" word doesn't wait at all.
  const results = isSearching ? await searchFiles(context.query) : [];
  // An outdated call must leave isSearching alone too, since it now belongs to a later search.
  if (!isLatest()) return;
  isSearching = false;
  // Whoever has gone down the list means that entry, wherever it stands now.
  const chosen = state.composerMentionSelection > 0 && composerMentionEntries()[state.composerMentionSelection]?.path;
  state.composerMentionResults = results;
  const place = composerMentionEntries().findIndex(({ path }) => path === chosen);
  state.composerMentionSelection = Math.max(place, 0);
}

async function searchFiles(query: string): Promise<MentionEntry[]> {
  try {
    // An unknown project is passed as null, not as an empty path.
    const found = await corvantaApi.searchMentions({ query, workspacePath: draftProjectPath() || null });
    return found.map(({ path, label, detail, kind }) => ({ key: path, path, label, detail, kind }));
  } catch {
    // Recent paths and the workspace's samples still show.
    return [];
  }
}

/** Draws the panel at once, and again with what the host found. */
export async function refreshMentions(): Promise<void> {
  // Not awaited yet: the first draw shows the stored entries that fit the new query while the host
  // is searching.
  const updated = updateComposerMentionState();
  renderComposerMentionPanel();
  await updated;
  renderComposerMentionPanel();
}

export function renderComposerMentionPanel(): void {
  const context = composerMentionContext();
  const { composer, composerMentionPanel: panel } = el;
  const selection = state.composerMentionSelection;
  panel.hidden = !context;
  // With no context null is drawn, which empties the panel as well as hiding it.
  draw(
    context && mentionPanel(context, composerMentionEntries(), selection, isSearching, insertComposerMention),
    panel,
  );
  if (context) placePanel(panel);
  // The focus stays in the composer, so this attribute tells assistive technology which option is
  // selected.
  if (context) composer.setAttribute("aria-activedescendant", mentionOptionId(selection));
  else composer.removeAttribute("aria-activedescendant");
}

/** On the side of the composer that has more room: in a new thread, the composer is near the top. */
function placePanel(panel: HTMLElement): void {
  const card = panel.parentElement!.getBoundingClientRect();
  // Both sides are cleared first, or a top set earlier would remain when the panel moves to the
  // bottom.
  Object.assign(panel.style, { top: "", bottom: "" }, inPixels(roomierSide(card, availableBounds(panel))));
}

/**
 * What is written depends on the entry. A file's reference or a command replaces the typed word,
 * while a skill's word is removed and the skill is bound to the draft instead.
 */
export function insertComposerMention({ key, path, kind }: MentionEntry): void {
  const context = composerMentionContext();
  if (!context) return;
  const text = getComposerText();
  const [before, after] = [text.slice(0, context.start), text.slice(context.end)];
  if (context.trigger === "@") {
    const written = before + fileReference(path);
    setComposerText(written + after, written.length);
    rememberMentionPaths([path], MAX_RECENT_PATHS);
  } else if (kind === "command") {
    // Trimmed before its length is taken, so that the caret still lands right behind the command.
    // Any skill bound before is released.
    const written = `${before}${path} `.trimStart();
    bindComposerSkill(null);
    setComposerText(written + after, written.length);
  } else {
    // For a skill the key is its id, which stays clear where two skills share a name.
    bindComposerSkill(key);
    setComposerText((before + after).trimStart(), 0);
  }
  closeComposerMentions();
  render();
}

/** Returns true if the open panel took the key. */
export function handleMentionKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (!composerMentionContext()) return false;
  if (key === "Escape") {
    dismissMentions();
    return true;
  }
  const entries = composerMentionEntries();
  // The list can have become shorter than the selection, and then the first entry stands in.
  const selected = entries[state.composerMentionSelection] ?? entries[0];
  // With nothing listed, Enter and the arrows are left to the caller.
  if (!selected) return false;
  if (key === "Enter" && !ctrlKey && !metaKey) {
    insertComposerMention(selected);
    return true;
  }
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!step) return false;
  // Adding the length keeps the remainder from going negative: with three entries, up from 0 gives
  // (0 - 1 + 3) % 3 = 2, the last.
  state.composerMentionSelection = (state.composerMentionSelection + step + entries.length) % entries.length;
  renderComposerMentionPanel();
  // Must follow the drawing, which is what moves aria-selected to the new option.
  el.composerMentionPanel.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  return true;
}

/** Until the next input, so that Enter sends again. */
function dismissMentions(): void {
  // Set before the panel is drawn, because the word is still in the text and would open it again.
  state.composerMentionDismissed = true;
  closeComposerMentions();
  renderComposerMentionPanel();
}

export function listenToMentions(): void {
  const { composer, composerMentionPanel: panel } = el;
  // The caret stays in the composer while an option is pressed.
  panel.addEventListener("mousedown", (event) => event.preventDefault());
  // When the whole window loses the focus, hasFocus is false and the panel stays open for the
  // user's return.
  composer.addEventListener("blur", () => document.hasFocus() && dismissMentions());
  // The caret can move into or out of a word without any input, by a click or an arrow key.
  document.addEventListener("selectionchange", () => {
    if (document.activeElement !== composer || state.isComposerComposing) return;
    const shownQuery = panel.hidden ? undefined : state.composerMentionQuery;
    // Refreshes only on a difference. With a hidden panel and no word at the caret both sides are
    // undefined, so moving through ordinary text starts no search.
    if (composerMentionContext()?.query !== shownQuery) void refreshMentions();
  });
}
