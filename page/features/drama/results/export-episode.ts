import { DRAMA_WORK_INTERRUPTED } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { act } from "../studio/exclusive-action.ts";
import { status } from "../studio/status.ts";
import { accept, current, type DramaWorkspace } from "../studio/workspace.ts";
import { savePlan } from "./project-editor.ts";
import { t } from "./texts.ts";

interface ExportFeedback {
  state: "running" | "failed";
  text: string;
  /** It says nothing about other episodes. */
  episode: string;
}

/** What the results screen says of the last export that didn't end in a film. */
const feedbacks = new WeakMap<DramaWorkspace, ExportFeedback>();

const episodeKey = ({ episodeId }: DramaWorkspace, { id }: DramaProjectDocument) => `${id}\n${episodeId}`;

function isSelected(workspace: DramaWorkspace, episode: string): boolean {
  const project = current(workspace);
  return project !== undefined && episodeKey(workspace, project) === episode;
}

export function exportFeedback(
  workspace: DramaWorkspace,
  project: DramaProjectDocument,
): Pick<ExportFeedback, "state" | "text"> | undefined {
  const feedback = feedbacks.get(workspace);
  if (feedback?.episode === episodeKey(workspace, project)) return feedback;
  return wasInterrupted(workspace, project) ? { state: "failed", text: t("exportInterrupted") } : undefined;
}

/** True if the application ended in the middle of the episode's last export. */
function wasInterrupted(
  { episodeId }: DramaWorkspace,
  { generationLogs = [], episodes }: DramaProjectDocument,
): boolean {
  const [first] = episodes;
  const last = generationLogs.findLast(
    (entry) => entry.type === "delivery" && (entry.episodeId ?? first?.id) === (episodeId ?? first?.id),
  );
  return last?.status === "failed" && last.errorMessage === DRAMA_WORK_INTERRUPTED;
}

/** Makes the film of the selected episode from the chosen takes. A failure is told beside the button. */
export function exportEpisode(workspace: DramaWorkspace): Promise<void> {
  return act(workspace, async () => {
    const { api, screens, episodeId } = workspace;
    const project = current(workspace);
    if (!project) return;
    const episode = episodeKey(workspace, project);
    const isShown = () => workspace.screen.name === "results" && isSelected(workspace, episode);
    const tell = (state: ExportFeedback["state"], text: string) => {
      feedbacks.set(workspace, { state, text, episode });
      // It takes minutes: a notice may have led the user to another film meanwhile.
      if (isShown()) screens.showEpisodeResults(workspace);
    };
    tell("running", t("preparing"));
    try {
      await savePlan(workspace);
      tell("running", t("assembling"));
      const answer = await api.preparePromptCorvantaDramaDelivery({
        projectId: project.id,
        ...(episodeId && { episodeId }),
      });
      accept(workspace, answer.project);
      feedbacks.delete(workspace);
      if (!isShown()) return;
      screens.showEpisodeResults(workspace);
      status(workspace, t("exported"));
    } catch (error) {
      tell("failed", exportFailure(error));
    }
  });
}

/** The host tells which shot can't go into the film, and then details that only the log needs. */
function exportFailure(error: unknown): string {
  const reason = errorReason(error);
  const [, number] = /^镜头 (\d+)（/.exec(reason) ?? [];
  if (number) return t("takeBroken", { number });
  const isSentence = /\p{Script=Han}/u.test(reason);
  const sentence = isSentence ? dramaAuthoringErrorMessage(error) : t("exportBroken");
  return t("exportFailed", { reason: sentence.replace(/[。.]$/, "") });
}
