/*
 * Decides which badges a card carries, from the folder in the article's id and from the kinds of
 * the sources promoted into it. One ordered table drives both the full list, which the kind filter
 * offers, and the list for a single article, so their order, icons and labels agree.
 */
import type { LlmWikiSourceEntry } from "../../../../shared/knowledge/sources.ts";
import { rememberLast } from "../remember-last.ts";
import { t } from "./texts.ts";

export interface LlmWikiCardMarker {
  key: string;
  label: string;
  /** The name of a Tabler glyph. */
  icon: string;
}

interface MarkerDefinition {
  key: Parameters<typeof t>[0];
  icon: string;
  /**
   * Either test is enough for the marker: this one asks about a linked source, the other about the
   * article's id.
   */
  matches?(source: LlmWikiSourceEntry): boolean;
  matchesArticle?(articleId: string): boolean;
}

/**
 * The slash makes the whole folder name count: "50_Meetings/review" matches "50_Meetings", but
 * "50_MeetingsOld/review" doesn't.
 */
const inFolder = (folder: string) => (articleId: string) => articleId.startsWith(`${folder}/`);

const LLM_WIKI_CARD_MARKER_DEFINITIONS: readonly MarkerDefinition[] = [
  { key: "feishu", icon: "feather", matches: ({ kind }) => kind === "feishu" },
  { key: "wecom", icon: "messages", matches: ({ kind }) => kind === "wecom" },
  {
    key: "meeting",
    icon: "microphone",
    matches: ({ kind }) => kind === "meeting",
    matchesArticle: inFolder("50_Meetings"),
  },
  { key: "file", icon: "file-import", matches: ({ kind }) => kind === undefined },
  { key: "profile", icon: "user", matchesArticle: inFolder("00_Profile") },
  { key: "project", icon: "briefcase", matchesArticle: inFolder("10_Projects") },
  { key: "decision", icon: "gavel", matchesArticle: inFolder("20_Decisions") },
  { key: "creation", icon: "sparkles", matchesArticle: inFolder("40_AgentRuns") },
];

const markerOf = ({ key, icon }: MarkerDefinition): LlmWikiCardMarker => ({ key, icon, label: t(key) });

export const allMarkers = (): LlmWikiCardMarker[] => LLM_WIKI_CARD_MARKER_DEFINITIONS.map(markerOf);

/**
 * One grouping can serve a whole run over the articles, which would otherwise scan the sources
 * once per article.
 */
const byArticle = rememberLast((sources: readonly LlmWikiSourceEntry[]) =>
  Map.groupBy(sources, ({ promotedArticleId }) => promotedArticleId),
);

/** The sources that were promoted into an article. */
export const linkedSources = (articleId: string, sources: readonly LlmWikiSourceEntry[]): LlmWikiSourceEntry[] =>
  byArticle(sources).get(articleId) ?? [];

export function deriveLlmWikiCardMarkers(
  articleId: string,
  sources: readonly LlmWikiSourceEntry[],
): LlmWikiCardMarker[] {
  // May be empty; the folder tests can still give the article a marker.
  const linked = linkedSources(articleId, sources);
  const applies = ({ matches, matchesArticle }: MarkerDefinition) =>
    (matches && linked.some(matches)) || matchesArticle?.(articleId);
  return LLM_WIKI_CARD_MARKER_DEFINITIONS.filter(applies).map(markerOf);
}
