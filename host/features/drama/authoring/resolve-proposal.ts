/*
 * Carries out the user's decision on a stored proposal. A pending one can be discarded at any
 * time, but applied only while its episode exists and the texts it was made from are unchanged.
 * The texts given back are checked as a whole before the first is written, so a bad one leaves the
 * shots and the proposal as they were.
 */
import type { DramaAuthoringProposal, DramaShotCandidate } from "../../../../shared/drama/authoring-records.ts";
import { authoringSource } from "../../../../shared/drama/authoring-source.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaProposalDecision } from "../../../../shared/drama/requests.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { writeShotTexts } from "./write-shot-texts.ts";

/**
 * Measured before trimming, for the prompt and the subtitle alike.
 */
const MOST_CHARACTERS = 7000;

/** Puts the AI's texts, as the user may have edited them, into the shots, or drops them. */
export function resolvePromptCorvantaDramaAuthoringProposal(
  host: CorvantaBackendHost,
  { projectId, proposalId, action, shots }: DramaProposalDecision,
): DramaProjectDocument {
  if (action !== "apply" && action !== "discard") throw new Error("创作提案操作无效");
  const project = dramaProject(host, projectId);
  const proposal = project?.authoringProposals?.find(({ id }) => id === proposalId);
  if (!project || !proposal) throw new Error("创作提案不存在，请重新生成");
  // A repeated click on apply succeeds without writing again. This stands before the test of the
  // action, so a late discard has no effect either.
  if (proposal.status === "applied") return project;
  if (proposal.status !== "pending") throw new Error("创作提案已取消，不能继续处理");
  if (action === "discard") {
    proposal.status = "discarded";
  } else {
    const episode = project.episodes.find(({ id }) => id === proposal.episodeId);
    if (!episode) throw new Error("创作提案所属本集不存在");
    // The proposal itself names the scope: a revision of one shot is compared for that shot, a
    // script for its episode.
    if (authoringSource(project, proposal) !== proposal.sourceFingerprint) {
      throw new Error("镜头草稿已发生变化，提案已过期，请重新生成");
    }
    const accepted = acceptedTexts(proposal, shots ?? proposal.shots, episode);
    writeShotTexts(project, accepted);
    // Keeps the texts as the user accepted them, so the record matches what went into the shots.
    Object.assign(proposal, { shots: accepted, status: "applied" });
  }
  host.schedulePersist();
  return project;
}

function acceptedTexts(
  proposal: DramaAuthoringProposal,
  texts: readonly unknown[],
  { shotIds }: DramaEpisode,
): DramaShotCandidate[] {
  if (!Array.isArray(texts) || texts.length !== proposal.shots.length) {
    throw new Error("候选镜头不完整，请重新确认");
  }
  // Texts are paired by position, so the same shots in another order are refused. The shot must
  // also still belong to the episode.
  return proposal.shots.map(({ shotId }, index) => {
    const text: unknown = texts[index];
    // Anything but a record becomes an empty one and then fails on its missing shot id.
    const { shotId: given, prompt, subtitle } = isRecord(text) ? text : {};
    const hasSubtitle = isText(subtitle) && subtitle.length <= MOST_CHARACTERS;
    const isUsable = given === shotId && shotIds.includes(shotId) && (subtitle === undefined || hasSubtitle);
    if (!isUsable || !isNonBlank(prompt) || prompt.length > MOST_CHARACTERS) {
      throw new Error("候选镜头内容或范围无效");
    }
    // Without a subtitle the key is left out altogether instead of being set to undefined.
    return { shotId, prompt: prompt.trim(), ...(hasSubtitle && { subtitle: subtitle.trim() }) };
  });
}
