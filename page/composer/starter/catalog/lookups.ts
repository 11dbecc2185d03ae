/*
 * Arranges the preset categories for display and answers questions about single presets: which one
 * has a given id, which action it triggers and which card a text came from. The lookups are built
 * once, when the module loads, but they hold the preset objects themselves, so titles and prompts
 * still follow the current language when they are read. A preset becomes an action in
 * `presetAction`, where membership of the legacy "poster" category decides between a poster and an
 * ordinary prompt.
 */
import { creativeCategories } from "./creative.ts";
import { legacyCatalog } from "./legacy.ts";
import { officeApps, officeSceneCategories } from "./office.ts";
import type { ThreadStarterAction, ThreadStarterApp, ThreadStarterCategory, ThreadStarterPreset } from "./records.ts";

/**
 * The first creative category leads, the legacy ones follow and the remaining creative ones close
 * the list. The order of `creativeCategories` therefore matters here: whatever stands at index 0
 * is shown ahead of the legacy categories.
 */
export const designCategories: readonly ThreadStarterCategory[] = [
  ...creativeCategories.slice(0, 1),
  ...legacyCatalog.categories,
  ...creativeCategories.slice(1),
];

export const officeEntries: readonly (ThreadStarterCategory | ThreadStarterApp)[] = [
  ...officeSceneCategories,
  ...officeApps,
];

function lookUpIn(categories: readonly ThreadStarterCategory[]): (id: string) => ThreadStarterPreset | undefined {
  // If two presets share an id, the later one replaces the earlier without an error, so ids need
  // to be unique within the categories passed in.
  const byId = new Map(categories.flatMap(({ examples }) => examples.map((preset) => [preset.id, preset] as const)));
  return (id) => byId.get(id);
}

export const findCreativePreset = lookUpIn(creativeCategories);
export const legacyPreset = lookUpIn(legacyCatalog.categories);
export const findOfficeScene = lookUpIn(officeSceneCategories);
/**
 * Covers the legacy category whose id is "poster" and no other. A preset moved out of it turns
 * into a plain prompt action, even if its own id still begins with "poster-".
 */
const findPoster = lookUpIn(legacyCatalog.categories.filter(({ id }) => id === "poster"));

/** What the guide writes into the composer for a film, in all languages. */
export const filmPrompts = (): string[] =>
  creativeCategories.flatMap(({ id, examples }) =>
    id === "film" ? examples.flatMap((preset) => preset.everyPrompt()) : [],
  );

/**
 * Destructuring reads the preset's `prompt` getter once, so the action keeps the words of the
 * language in use at that moment and doesn't change with a later switch.
 */
export function presetAction({ id, prompt, skillToken }: ThreadStarterPreset): ThreadStarterAction {
  // A poster action carries no skill token, even if its preset has one. For a prompt the key is
  // left out altogether when there is no token, instead of being set to undefined.
  return findPoster(id) ? { kind: "poster", prompt } : { kind: "prompt", prompt, ...(skillToken && { skillToken }) };
}

/**
 * Gives undefined for an id that is not among the office scenes, so callers have to handle a
 * missing action.
 */
export function officeSceneAction(id: string): ThreadStarterAction | undefined {
  const scene = findOfficeScene(id);
  return scene && presetAction(scene);
}

/** Without a title of its own, every thread that a card began would have the card's words for a name. */
export function titleBesideCard(text: string, attachments: readonly { name: string }[]): string | undefined {
  const presets = [...officeSceneCategories, ...designCategories].flatMap(({ examples }) => examples);
  // Both language versions of a prompt are tried, so a text is still recognized after the page
  // language has changed. The first match in catalogue order wins, and the prompt may stand
  // anywhere in the text, provided that it is unaltered.
  const prompt = presets.flatMap((preset) => preset.everyPrompt()).find((each) => text.includes(each));
  // The user's own words come first, then the first attachment's name. With the "dev-clone" prompt
  // followed by an address, the address alone remains as the title. The result is undefined when
  // no card matches, or when a bare prompt has no attachment to lend its name.
  return prompt && (text.replace(prompt, "").trim() || attachments[0]?.name);
}
