// From the approved target to the question whether to build its clone. No model is asked on the way.
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { websitePhases } from "../../../../shared/website-cloner/website-phases.ts";
import { buildNodeProjectPreapprovalDetail } from "../../../agent/texts/approval-details.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { nowIso, timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { WEBSITE_CLONER_LABEL as projectLabel } from "../approval-texts.ts";
import type { WebsiteClonerEvidenceCapture } from "../capture/capture-records.ts";
import { captureWebsiteClonerEvidence } from "../capture/capture-site.ts";
import { buildTargetEvidencePack } from "../pack/build-pack.ts";
import { evidenceBinaries, evidenceDocuments } from "../pack/evidence-documents.ts";
import type { TargetEvidencePack } from "../pack/pack-records.ts";
import { remarksOn } from "../pack/remarks.ts";
import { renderTargetEvidencePackForPrompt } from "../pack/render-pack.ts";
import { websiteClonerProjectFilesForEvidenceLabels } from "../project/generation-batches.ts";
import {
  assertTaskGoesOn,
  enterClonePhase,
  failProject,
  NO_WORKSPACE,
  newProjectFolder,
  type ProjectTask,
} from "../project-task.ts";
import * as gallery from "./gallery.ts";
import { validateWebsiteClonerEvidenceQuality } from "./quality-gate.ts";
import { buildWebsiteClonerCrawlabilityBlockedReason, refusalTexts } from "./refusal-texts.ts";
import { stageEvidence } from "./staged-evidence.ts";

/**
 * Each way to fail that is found here goes through failProject with a reason in the user's
 * language or a fixed text. The task can be stopped during any wait, so assertTaskGoesOn follows
 * the waits; its result is not used, so it can end this function only by throwing.
 */
export async function collectEvidence(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { prompt = "", targetUrl } = approval.websiteClonerEvidence ?? {};
  const { language } = host.preferences;
  const t = refusalTexts(language);
  const fail = (reason: string) =>
    failProject(host, task, {
      commandId: "website-cloner-evidence",
      label: "Website Cloner target evidence",
      command: targetUrl ?? "approval",
      reason,
    });
  // Both checks come before the phase and the gallery change, so a task that can't start leaves no
  // placeholder behind.
  if (!task.workspacePath) return fail(NO_WORKSPACE);
  if (!targetUrl) return fail(t("noAddress"));

  enterClonePhase(host, task, "capture", 5);
  host.setRuntimeSummary("executing", {
    currentPhase: "Collecting Website Cloner target evidence",
    nextStep: "Capture the target page at three sizes, then ask for the project.",
    blockingReason: null,
    verificationStatus: "pending",
  });
  gallery.emitWebsiteClonerEvidenceGalleryPlaceholder(host, task, targetUrl);
  // The result is either what was seen or, as a string, the reason for the refusal.
  const seen = await lookAtTarget(host, task, prompt, targetUrl).catch((error: unknown) => {
    // The placeholder is settled first, since the next line may throw. A stopped task leaves there
    // and is not reported as an unreachable site.
    gallery.emitUnfinishedGallery(host, task, targetUrl);
    assertTaskGoesOn(host, task);
    return t("unreachable", { reason: errorMessage(error) });
  });
  if (typeof seen === "string") return fail(seen);

  const { toolResults, evidence } = seen;
  // The gallery is shown before the evidence is judged, so the user sees the pictures even of a
  // capture that is then refused.
  await gallery.emitWebsiteClonerEvidenceGalleryResult(host, task, evidence, targetUrl);
  assertTaskGoesOn(host, task);
  // This goes before the quality gate. A missing page may come with no captures at all, and the
  // user should read that it wasn't found, not that screenshots are lacking.
  if (!evidence.crawlability.ok) {
    return fail(buildWebsiteClonerCrawlabilityBlockedReason(evidence.crawlability, language));
  }
  const shortfall = validateWebsiteClonerEvidenceQuality(targetUrl, toolResults, evidence);
  if (shortfall) return fail(t("insufficient", { reason: shortfall }));
  enterClonePhase(host, task, "capture", 30);
  return askForProject(host, task, prompt, buildTargetEvidencePack(targetUrl, toolResults, evidence), evidence);
}

/**
 * Fetches the address as a tool call, then captures it in hidden pages. Both results are needed by
 * the quality gate and by the pack. Errors pass through to collectEvidence, which turns them into
 * a reason.
 */
async function lookAtTarget(host: CorvantaBackendHost, task: ProjectTask, prompt: string, url: string) {
  const context = await host.buildProviderPromptContext(task.sessionId, { prompt });
  const fetchCall = { id: timedId("website-cloner-fetch"), name: "fetch_url", input: { url } };
  const toolResults = [await host.executeProviderInfoToolCall(fetchCall, context)];
  assertTaskGoesOn(host, task);

  const stepId = timedId("website-cloner-capture");
  // The calls share one id, so that they report on the same step as it goes from active to done or
  // failed.
  const showStep = (title: string, status: "active" | "done" | "failed") =>
    host.pushRuntimeStepWithId(stepId, "command", title, url, status);
  showStep("Capturing rendered website evidence", "active");
  try {
    // A provider in the host's options takes the place of the real capture, which is how the tests
    // set its outcome.
    const capture = host.options.websiteClonerBrowserEvidenceProvider ?? captureWebsiteClonerEvidence;
    const evidence = await capture({
      url,
      hiddenPages: desktopOf(host).hiddenPages,
      // A function and not a value, so the rules are read when they are asked for, and a change
      // made during the capture can still count.
      webPolicy: () => host.securityCenterSettings.get().network,
      signal: executionAbortContext.getStore(),
      log: (message) => console.warn(`[website-cloner] ${message}`),
    });
    showStep("Rendered website evidence captured", "done");
    return { toolResults, evidence };
  } catch (error) {
    showStep("Capturing rendered website evidence", "failed");
    // Thrown again because this function only marks the step; the task itself is ended by the
    // caller.
    throw error;
  }
}

/**
 * Turns the pack into an approval for the project, stages its files, and either goes on without a
 * card or asks the user.
 */
async function askForProject(
  host: CorvantaBackendHost,
  task: ProjectTask,
  request: string,
  pack: TargetEvidencePack,
  evidence: WebsiteClonerEvidenceCapture,
): Promise<SessionResponse> {
  const { sessionId, turnMessageId, workspacePath } = task;
  const [documents, binaries] = [evidenceDocuments(pack), evidenceBinaries(pack, evidence)];
  const siteFiles = websiteClonerProjectFilesForEvidenceLabels([...documents.keys()]);
  // Only text files are listed by path, with forward slashes. The binaries enter the count below
  // but not this list.
  const requiredFiles = [...documents.keys(), ...siteFiles].map((path) => path.replaceAll("\\", "/"));
  const expectedFileCount = requiredFiles.length + binaries.size;
  const site = new URL(pack.targetUrl!).hostname.replace(/^www\./, "").replace(/[^a-z\d]+/g, "-");
  const projectDirectory = newProjectFolder(workspacePath, `${site}-clone`);
  // Whatever lies under public/ is an asset and the rest are screenshots. Of 12 binaries with 9
  // under public/, 3 count as screenshots.
  const previewAssetCount = [...binaries.keys()].filter((path) => path.startsWith("public/")).length;
  const detail = buildNodeProjectPreapprovalDetail(workspacePath, projectLabel, expectedFileCount, requiredFiles, {
    screenshotCount: binaries.size - previewAssetCount,
    previewAssetCount,
    recordedAssetCount: pack.assets.length,
    galleryPreviewItemCount: gallery.websiteClonerGalleryPreviewItemCount(evidence),
  });
  const approval: ApprovalRequest = {
    id: timedId("approval"),
    kind: "node_project",
    sessionId,
    turnMessageId,
    createdAt: nowIso(),
    title: `生成 ${projectLabel} 项目`,
    detail: [detail, ...remarksOn(pack, host.preferences.language)].join("\n"),
    permissionLabel: "本地项目生成授权",
    nodeProject: {
      prompt: `Rebuild the captured website for this request: ${request}\n\n${renderTargetEvidencePackForPrompt(pack)}`,
      projectLabel,
      projectDirectory,
      expectedFileCount,
      requiredFiles,
      sourceSkill: "website-cloner",
    },
  };
  // The files are stored under the approval's id, so this must come before the approval is
  // continued or shown. Otherwise it could be granted with no evidence to build from.
  await stageEvidence(host, approval.id, { documents, binaries });
  assertTaskGoesOn(host, task);

  // The session is looked up again by its id, as time has passed since the task began. An answer
  // here means that no card is needed, and the steps below are skipped.
  const continued = await host.tryAutoContinueRoutineApproval(requireSession(host, sessionId), approval);
  if (continued) return continued;
  // The chain is set to wait before the card is requested, so that its state already fits when the
  // user sees it.
  enterClonePhase(host, task, "project-approval", 40, "awaiting_approval");
  host.setRuntimeSummary("planning", {
    currentPhase: websitePhases.projectApproval,
    nextStep: "Approve the project-level generation card to start code generation and local writes.",
    blockingReason: "Waiting for approval to create the Website Cloner project.",
    verificationStatus: "pending",
  });
  host.pushRuntimeStep("approval", "Node project approval staged", projectDirectory, "pending");
  return host.requestApproval(approval);
}
