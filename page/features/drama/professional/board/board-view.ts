import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import type { DramaEpisode, DramaProjectDocument, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { shotsOfEpisode } from "../../../../../shared/drama/reading-rules.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { activeReferences, shotNumber } from "./episode-shots.ts";
import { type BoardNode, boardNodes } from "./layout.ts";
import { chosenScene } from "./scenes.ts";

export interface BoardShot {
  shot: DramaShot;
  /** "01" for the first one. */
  number: string;
  /** The assets that count in the shot's mode. */
  references: string[];
  /** By which the shot is known: its first frame, or the first of the project's pictures that it refers to. */
  picture: DramaAssetRevision | undefined;
}

/** The open episode as the board and the strip show it, looked up once for a drawing. */
export interface BoardView {
  canvas: ProfessionalCanvas;
  project: DramaProjectDocument;
  episode: DramaEpisode;
  zoom: number;
  assets: ReadonlyMap<string, DramaAssetRevision>;
  shots: readonly BoardShot[];
  /** Those that are shown: of the shots only the ones of the chosen scene. */
  nodes: readonly BoardNode[];
}

export function boardView(canvas: ProfessionalCanvas): BoardView | undefined {
  const { draft: project } = canvas;
  const episode = canvas.episode();
  if (!project || !episode) return undefined;
  const { assetRevisions } = project;
  return {
    canvas,
    project,
    episode,
    zoom: episode.canvas?.viewport.zoom ?? 1,
    assets: new Map(assetRevisions.map((asset) => [asset.id, asset])),
    shots: shotsOfEpisode(project, episode).map((shot) => {
      const references = activeReferences(shot, assetRevisions);
      const number = shotNumber(episode, shot.id);
      return { shot, number, references, picture: pictureOf(shot, references, assetRevisions) };
    }),
    nodes: shownNodes(canvas, project, episode),
  };
}

function pictureOf(
  { referenceMode, referenceBindings }: DramaShot,
  references: readonly string[],
  assets: readonly DramaAssetRevision[],
): DramaAssetRevision | undefined {
  const first = referenceBindings?.find(({ role }) => role === "first_frame")?.assetRevisionId;
  if (referenceMode === "frames") return assets.find(({ id }) => id === first);
  return assets.find(({ id, mimeType }) => mimeType.startsWith("image/") && references.includes(id));
}

export function shownNodes(
  canvas: ProfessionalCanvas,
  { assetRevisions, shots }: DramaProjectDocument,
  episode: DramaEpisode,
): BoardNode[] {
  const shotIds = new Set(shots.map(({ id }) => id));
  const chosen = chosenScene(canvas)?.shotIds ?? episode.shotIds;
  const isShown = ({ id, kind }: BoardNode) => kind === "asset" || (shotIds.has(id) && chosen.includes(id));
  return boardNodes(episode, assetRevisions).filter(isShown);
}
