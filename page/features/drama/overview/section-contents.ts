// What each section of the overview lists, as it is in the project.
import type { DramaAssetKind, DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type {
  DramaEpisode,
  DramaProjectDocument,
  DramaShot,
  DramaShotReferenceBinding,
} from "../../../../shared/drama/project-records.ts";
import { dramaRatio, episodeStructure, shotsOfEpisode, shotTier } from "../../../../shared/drama/reading-rules.ts";
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import { UNSET_GENRE, UNSET_LOCATION, UNSET_STYLE, UNSET_TONE } from "../../../../shared/drama/unset-structure.ts";
import { t } from "./texts.ts";

/**
 * One entry of a section, in plain data. Which optional fields are set decides how section-rows.ts
 * draws it, so a missing field and an empty list don't mean the same everywhere.
 */
export interface SectionRow {
  title: string;
  /** May have several lines. */
  detail: string;
  /**
   * For a row with a `shotId`, an empty list makes the drawing fall back to the shot's clip or an
   * empty frame.
   */
  assets?: DramaAssetRevision[];
  /** Only of the storyboard, with a label for each of the shot's references. */
  shotId?: string;
  /**
   * An empty list is drawn as a tag saying that there are no references; a missing one gives no
   * tags at all.
   */
  references?: string[];
  /** Stands in for something that the section's note may tell as well: the row is hidden while there is a note. */
  isPlaceholder?: boolean;
}

/**
 * Being a `Record`, it needs a list for every section, so a new section doesn't compile until
 * `sectionContents` fills it.
 */
export type SectionContents = Record<DramaSettlementSection, SectionRow[]>;

/**
 * Reads the described structure and the episode's shots once, makes rows from each part, and then
 * puts them together by section. Sections that would be empty get a row saying so through
 * `orElse`, except cinematography, which may have no rows.
 */
export function sectionContents(project: DramaProjectDocument, episode: DramaEpisode | undefined): SectionContents {
  const { story, characters = [], locations = [], styles = [], scenes = [] } = describedStructure(project, episode);
  const shots = shotsOfOverview(project, episode);
  const images = project.assetRevisions.filter(isImage);
  // An id may name a revision or a whole asset: "girl@1" finds that one revision, "girl" finds
  // every image revision of the asset. Ids that match no image are dropped, and the pictures come
  // in the project's order, not in that of `ids`.
  const picturesOf = (ids: readonly string[]) =>
    images.filter(({ id, assetId }) => ids.includes(id) || ids.includes(assetId));

  const characterRows = characters.map(
    ({ name, role, appearance, wardrobe, constraints, referenceAssetIds }): SectionRow => ({
      title: name,
      detail: lines(role, appearance, wardrobe, ...constraints),
      assets: picturesOf(referenceAssetIds),
    }),
  );
  const styleRows = styles.map(
    ({ name, visualStyle, colorPalette, referenceAssetIds }): SectionRow => ({
      title: name || t("style"),
      detail: joined([visualStyle, ...colorPalette]),
      assets: picturesOf(referenceAssetIds),
    }),
  );
  const locationRows = locations.map(
    ({ name, description, visualAnchors, continuityRules, referenceAssetIds }): SectionRow => ({
      title: name,
      detail: lines(description, ...visualAnchors, ...continuityRules),
      assets: picturesOf(referenceAssetIds),
    }),
  );
  const sceneRows = scenes.map(
    ({ title, timeOfDay, storyBeat }): SectionRow => ({ title, detail: joined([timeOfDay, storyBeat]) }),
  );
  // Pictures for a style count here as well, because styles are listed in the section of the
  // characters.
  const showsCharacter = serves(project, ["character", "subject", "prop"], ["subject", "style"]);
  const showsEnvironment = serves(project, ["scene"], ["background"]);

  const moods = [story?.genre, story?.tone, ...scenes.map(({ mood }) => mood), ...styles.map(({ mood }) => mood)];
  // The set removes repeated moods and `joined` the empty ones: genre "剧情", tone "温暖", scene mood
  // "" and style mood "温暖" give "剧情 · 温暖".
  const keywords = joined([...new Set(moods)]);

  // `rowsOfUnshown` is given only the character or location rows to compare with. A picture that
  // just a style refers to therefore appears in its own row and again in the style's.
  return {
    project: [{ title: project.title, detail: story?.logline ?? "" }],
    characters: orElse(
      [...characterRows, ...rowsOfUnshown(images.filter(showsCharacter), characterRows), ...styleRows],
      { title: t("noCharacters"), detail: t("noCharactersHint") },
    ),
    environment: orElse(
      [...locationRows, ...rowsOfUnshown(images.filter(showsEnvironment), locationRows), ...sceneRows],
      { title: t("noScenes"), detail: t("noScenesHint") },
    ),
    storyboard: orElse(
      shots.map((shot, index) => shotRow(project, shot, index)),
      { title: t("noShots"), detail: t("noShotsHint") },
    ),
    lighting: orElse(
      styles.map(({ name, lighting, mood, visualStyle }) => ({
        title: name || t("projectStyle"),
        detail: lines(lighting, mood, visualStyle),
      })),
      { title: t("noLighting"), detail: t("noLightingHint"), isPlaceholder: true },
    ),
    keywords: [{ title: t("storyMood"), detail: keywords || t("noKeywords"), isPlaceholder: !keywords }],
    audio: [
      { title: t("audioToCome"), detail: t("audioToComeHint") },
      ...characters.flatMap(({ name, voiceProfile }) => (voiceProfile ? { title: name, detail: voiceProfile } : [])),
    ],
    cinematography: [
      ...shots.map(({ directorDocumentUri }, index) => ({
        title: t("cameraTitle", { number: index + 1 }),
        detail: t(directorDocumentUri ? "hasCamera" : "noCamera"),
      })),
      ...(story?.continuityRules ?? []).map((rule) => ({ title: t("continuity"), detail: rule })),
    ],
  };
}

/** The numbers of the shots that use each asset, by the asset's id: "01" and so on. */
export function assetUsage(project: DramaProjectDocument, episode: DramaEpisode | undefined): Map<string, string[]> {
  const usage = new Map<string, string[]>();
  // The index is the place in the overview's list of shots, the same one `shotRow` numbers by, so
  // "01" means the same shot in both.
  for (const [index, shot] of shotsOfOverview(project, episode).entries()) {
    const ids = shotBindings(shot, project.assetRevisions).map(({ assetRevisionId }) => assetRevisionId);
    // The set counts a shot once even if it binds the same asset in two roles. An asset without
    // any shot gets no entry, which the rows read as unused; a bound id whose revision is gone
    // still gets one.
    for (const id of new Set(ids)) usage.set(id, [...(usage.get(id) ?? []), twoDigits(index)]);
  }
  return usage;
}

/** What stands above the rows of the section `project`: labels and values. */
export function projectFacts(
  project: DramaProjectDocument,
  episode: DramaEpisode | undefined,
): [label: string, value: string][] {
  const { story, styles = [], locations = [] } = describedStructure(project, episode);
  const shots = shotsOfOverview(project, episode);
  // Milliseconds are summed first and divided once below: 4500 + 4500 gives 9 seconds. Without
  // shots the sum starts and stays at 0.
  const milliseconds = shots.reduce((sum, { durationMs }) => sum + durationMs, 0);
  const length = { shots: shots.length, seconds: milliseconds / 1000, ratio: dramaRatio(project) };
  return [
    [t("projectName"), project.title],
    [t("tone"), story?.tone || t("toCome")],
    [t("length"), t("lengthValue", length)],
    [t("colours"), joined(styles.flatMap(({ colorPalette }) => colorPalette)) || t("toCome")],
    [t("places"), joined(locations.map(({ name }) => name)) || t("toCome")],
  ];
}

/** The structure without what only holds the place of a description. */
function describedStructure(project: DramaProjectDocument, episode: DramaEpisode | undefined) {
  // Without a structure everything is missing. Locations and styles need a default here since they
  // are filtered below; characters and scenes may stay undefined, and `sectionContents` gives them
  // theirs.
  const { story, characters, locations = [], styles = [], scenes } = episodeStructure(project, episode) ?? {};
  // An unset genre or tone becomes an empty string, which callers treat as missing. A location is
  // dropped by its name alone, but a style only if both name and lighting are the unset ones, so a
  // style with its lighting described stays even under the unset name.
  return {
    story: story && {
      ...story,
      genre: story.genre === UNSET_GENRE ? "" : story.genre,
      tone: story.tone === UNSET_TONE ? "" : story.tone,
    },
    characters,
    locations: locations.filter(({ name }) => name !== UNSET_LOCATION.name),
    styles: styles.filter(({ name, lighting }) => name !== UNSET_STYLE.name || lighting !== UNSET_STYLE.lighting),
    scenes,
  };
}

/**
 * Without an episode the overview covers all shots of the project. Rows, usage and facts all take
 * their shots from here, which keeps numbers and totals in agreement.
 */
const shotsOfOverview = (project: DramaProjectDocument, episode: DramaEpisode | undefined) =>
  episode ? shotsOfEpisode(project, episode) : project.shots;

function shotRow(project: DramaProjectDocument, shot: DramaShot, index: number): SectionRow {
  // These are the bindings `assetUsage` counts too, so a reference listed on a shot is also found
  // in the usage of its asset.
  const bindings = shotBindings(shot, project.assetRevisions);
  const images = project.assetRevisions.filter(isImage);
  const firstFrame = bindings.find(({ role }) => role === "first_frame")?.assetRevisionId;
  // The first frame wins if it is an image that still exists. Otherwise the picture is the first
  // bound image in the order of the project's revisions, not of the bindings; with videos or
  // missing assets only, there is none.
  const picture =
    images.find(({ id }) => id === firstFrame) ??
    images.find(({ id }) => bindings.some(({ assetRevisionId }) => assetRevisionId === id));
  return {
    title: t("shotTitle", { number: twoDigits(index), seconds: shot.durationMs / 1000, mode: shotTier(shot) }),
    detail: `${shot.prompt}\n${shot.subtitle ? t("dialogue", { text: shot.subtitle }) : t("noDialogue")}`,
    assets: picture ? [picture] : [],
    shotId: shot.id,
    references: bindings.map((binding) => referenceLabel(binding, project)),
  };
}

function referenceLabel({ assetRevisionId, role }: DramaShotReferenceBinding, project: DramaProjectDocument): string {
  // May find nothing, if the revision is gone. The label then still tells the role, as in "参考图 ·
  // 素材不可用".
  const asset = project.assetRevisions.find(({ id }) => id === assetRevisionId);
  const names = {
    first_frame: "firstFrame",
    last_frame: "lastFrame",
    reference_video: "referenceVideo",
    reference_image: imageName(asset?.kind),
  } as const;
  return `${t(names[role])} · ${asset?.name ?? t("assetGone")}`;
}

function imageName(kind: DramaAssetKind | undefined): "scene" | "character" | "referenceImage" {
  if (kind === "scene") return "scene";
  // Every kind other than a scene is labelled as a character, props and subjects included. Only an
  // asset that wasn't found has no kind and gets the general name.
  return kind ? "character" : "referenceImage";
}

/** Whether a picture is of one of these kinds or made for one of these roles, by itself or on the image canvas. */
function serves(project: DramaProjectDocument, kinds: DramaAssetKind[], roles: string[]) {
  // Collected once for each call, so that the returned test can run over many pictures without
  // filtering the nodes again.
  const drawn = project.canvas?.nodes.filter(({ role }) => roles.includes(role)) ?? [];
  return (asset: DramaAssetRevision): boolean =>
    kinds.includes(asset.kind) ||
    (asset.roles ?? []).some((role) => roles.includes(role)) ||
    drawn.some(({ assetRevisionId }) => assetRevisionId === asset.id);
}

/**
 * Compares the objects themselves, not their ids. This works as long as both lists hold the
 * entries of `project.assetRevisions`; copied revisions would all look unshown and be listed
 * twice.
 */
const rowsOfUnshown = (assets: DramaAssetRevision[], rows: SectionRow[]): SectionRow[] =>
  assets
    .filter((asset) => !rows.some((row) => row.assets?.includes(asset)))
    .map((asset) => ({ title: asset.name, detail: "", assets: [asset] }));

const orElse = (rows: SectionRow[], empty: SectionRow): SectionRow[] => (rows.length > 0 ? rows : [empty]);

const isImage = ({ mimeType }: DramaAssetRevision) => mimeType.startsWith("image/");
/**
 * Takes an index from 0: 0 gives "01", 9 gives "10", and 99 gives "100", as padding never cuts.
 */
const twoDigits = (index: number) => String(index + 1).padStart(2, "0");
/**
 * Drops undefined and empty texts before joining, so a missing wardrobe leaves no blank line.
 * `joined` does the same for parts on one line.
 */
const lines = (...texts: (string | undefined)[]) => texts.filter(Boolean).join("\n");
const joined = (texts: (string | undefined)[]) => texts.filter(Boolean).join(" · ");
