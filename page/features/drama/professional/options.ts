import type { DramaShotCandidate } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument, DramaReferenceRole } from "../../../../shared/drama/project-records.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaInspirationTarget } from "../studio/screens.ts";

type Project = DramaProjectDocument;

/**
 * What the professional canvas is opened with. It reaches the host only through these functions; a control whose function is
 * absent is hidden or disabled. Projects are handed over as copies, and a rejected promise carries the message to show.
 */
export interface DramaProfessionalOptions {
  container: HTMLElement;
  projects: readonly Project[];
  project?: Project | undefined;
  episodeId?: string | undefined;

  /** How an operation went: a text or a failure. An empty text ends the last one. */
  onStatus?(message: unknown): void;

  onSave(project: Project): Promise<Project>;
  onCreateProject(brief: string): Promise<Project>;
  /** Told of every change of the open project or episode. The id is empty when no project is left. */
  onOpenProject?(projectId: string, episodeId: string | undefined): unknown;
  onDeleteProject?(projectId: string): Promise<unknown>;
  onDeleteEpisode?(projectId: string, episodeId: string): Promise<Project>;
  onNewEpisode?(project: Project, title: string | undefined): Promise<Project>;

  onRefine(project: Project, episodeId: string, brief: string): Promise<Project>;
  onPlan?(project: Project, episodeId: string, options?: { appendBrief: string }): Promise<Project>;
  onApplyPlan?(project: Project, episodeId: string, proposalId: string): Promise<Project>;
  onCheckContinuity?(project: Project, episodeId: string): Promise<Project>;
  onReviseShot?(project: Project, episodeId: string, shotId: string, instruction: string): Promise<Project>;
  onResolveAuthoringProposal?(
    project: Project,
    proposalId: string,
    action: "apply" | "discard",
    shots?: DramaShotCandidate[],
  ): Promise<Project>;

  onGenerateScene?(project: Project, episodeId: string, shotIds: string[]): unknown;
  /** `assetIds` is empty when the user picked nothing. */
  onImportReferences?(project: Project, role: DramaReferenceRole): Promise<{ project: Project; assetIds: string[] }>;
  /** Resolves to null when the user cancelled. */
  onChooseInspiration?(target: DramaInspirationTarget): Promise<string | null>;
  directorAvailable?: boolean | undefined;
  onDirector?(project: Project, shotId: string, episodeId: string): unknown;
  onOpenImageCanvas?(project: Project, episodeId: string | undefined, shotId: string | undefined): unknown;
  onOpenAssets?(project: Project | undefined, episodeId: string | undefined): unknown;
  /** Shows the takes of the episode's shots, and its export. */
  onResults?(project: Project, episodeId: string): unknown;
  onSummary?(project: Project, episodeId: string): unknown;
  onTasks?(project: Project | undefined, episodeId: string | undefined): unknown;
  onOpenAuthoringLog?(projectId: string, taskId: string): unknown;
  /** The name of the user's own film model, which then makes the shots of every tier. */
  ownVideoModel?(): string | undefined;
  /** For `assetImage`. */
  images: AssetImages;
  /** The `src` of a film on this machine. */
  resolveVideoUrl?(path: string): Promise<string>;
}
