// Renders with the checkout's runtime as the host does, but without a thread or a model: for tests and the bench.
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { RenderRegistration, ResolvedMaterial } from "../../host/features/video/files/artifacts.ts";
import type { RenderControls } from "../../host/features/video/render/local-renderer.ts";
import { renderScope } from "../../host/features/video/render/output-folder.ts";
import { VideoRenderer } from "../../host/features/video/wiring/video-renderer.ts";
import { errorMessage } from "../../shared/text/error-message.ts";
import type { VideoCorvantaAttachmentRole } from "../../shared/video/attachment-roles.ts";
import { projectClipCustomizationRenderProps } from "../../shared/video/clip-customization/render-props.ts";
import {
  type ClipCustomizationField,
  type ClipCustomizationSpec,
  computeClipCustomizationSpecHash,
} from "../../shared/video/clip-customization/spec.ts";
import { stableVideoCorvantaHash } from "../../shared/video/digest.ts";
import type { VideoCorvantaRenderAuthority, VideoCorvantaRenderRequest } from "../../shared/video/render.ts";
import { practiceServices } from "../practice/services.ts";
import { createStandIns } from "../practice/stand-ins.ts";

/**
 * Only `source` and `frames` are required: `confirmedRender` falls back to the style "trial" with
 * one title field and binds no attachments. Frames run at 30 a second, so 168 of them last 5.6
 * seconds.
 */
export interface TrialClip {
  source: string;
  frames: number;
  styleKey?: string;
  fields?: ClipCustomizationField[];
  materials?: (ResolvedMaterial & { role: VideoCorvantaAttachmentRole })[];
}

/**
 * Each of the four slots holds a null attachment, so this clip needs no `materials`.
 */
export const AVATAR_GRID: TrialClip = {
  source: "The style brings its own scene.",
  frames: 168,
  styleKey: "avatar-grid-radial-build-colorize",
  fields: [
    {
      fieldId: "media",
      kind: "media_slots",
      value: [1, 2, 3, 4].map((n) => ({ slotId: `slot-${n}`, attachmentId: null })),
    },
    { fieldId: "accent", kind: "color", value: "#22AA55" },
  ],
};

/** What the user confirmed, and the request of a model that copied it faithfully. */
export function confirmedRender(clip: TrialClip, workspaceRoot: string, taskId = "thread-1") {
  const { frames, styleKey = "trial", fields = [{ fieldId: "title", kind: "text", value: "Corvanta" }] } = clip;
  const spec: Omit<ClipCustomizationSpec, "specHash"> = {
    schemaVersion: 3,
    styleKey,
    templateTiming: { fps: 30, durationInFrames: frames },
    fields,
    validation: { state: "valid", issueCodes: [] },
  };
  // The hash is computed last, over the finished spec without a hash of its own. A field changed
  // after this step would no longer match `specHash`.
  const clipCustomization = { ...spec, specHash: computeClipCustomizationSpecHash(spec) };
  const bindings = (clip.materials ?? []).map(({ role, attachmentId }) => ({ role, attachmentId }));
  // A corrected scene belongs to the same confirmation.
  const digest = stableVideoCorvantaHash({ ...clip, source: "" });
  // Request and authority both spread this object, so they agree on task, style and hashes. One
  // digest fills all three hash fields: clips that differ only in `source` share it, while another
  // frame count or field value gives a new one.
  const common = {
    taskId,
    generationConsent: "confirmed" as const,
    selectedStyle: { styleKey, envelopeVersion: 1, recommendationProjectionHash: digest },
    recipeHash: digest,
    frozenEnvelopeHash: digest,
  };
  // The 30 here has to stay equal to `fps` in the spec above, or the duration asked for and the
  // one confirmed drift apart.
  const request: VideoCorvantaRenderRequest = {
    ...common,
    operation: "render",
    compositionSource: clip.source,
    props: projectClipCustomizationRenderProps(clipCustomization),
    attachmentBindings: bindings,
    durationSeconds: frames / 30,
  };
  // The authority holds the whole customization with its hash, whereas the request has just the
  // props projected from it. Both refer to the same bindings array.
  const authority: VideoCorvantaRenderAuthority = {
    ...common,
    clipCustomization,
    confirmedAttachmentBindings: bindings,
    workspaceRoot,
    outputRoot: workspaceRoot,
    verifiedRetryIdentity: null,
  };
  return { request, authority };
}

/**
 * `realpathSync` resolves a temporary directory that is itself a symbolic link, as on macOS. A
 * folder passed in by the caller is also deleted by `close`.
 */
export function openTrialRenderer(folder = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-render-")))) {
  const workspace = join(folder, "workspace");
  const dataRoot = join(folder, "data");
  mkdirSync(workspace, { recursive: true });
  const faults: string[] = [];
  // This map links `render`, which stores a clip's materials by task, with `resolveAttachments`,
  // which looks them up by session.
  const materialsByTask = new Map<string, ResolvedMaterial[]>();
  const standIns = createStandIns(practiceServices, folder, {});
  const renderer = new VideoRenderer({
    dataRoot,
    standIns,
    // Faults are gathered as text instead of thrown, so a test can inspect them after the render.
    onFault: (subject, error) => faults.push(`${subject}: ${errorMessage(error)}`),
    privateStore: {
      resolveAttachments: async ({ sessionId }) => materialsByTask.get(sessionId)!,
      // Nothing is stored. The answer uses the kind as the artifact's ID, so two artifacts of one
      // kind would share an ID.
      registerRender: async ({ status, artifacts }: RenderRegistration) => ({
        status,
        artifacts: artifacts.map(({ kind, verificationState }) => ({
          kind,
          artifactId: kind,
          verified: verificationState === "verified",
        })),
      }),
    },
  });

  return {
    folder,
    dataRoot,
    standIns,
    renderer,
    faults,
    // The default ID is worked out before the map gains this task: the first render gets
    // "thread-1", the next "thread-2".
    async render(
      clip: TrialClip,
      {
        workspaceRoot = workspace,
        taskId = `thread-${materialsByTask.size + 1}`,
        ...controls
      }: RenderControls & { workspaceRoot?: string; taskId?: string } = {},
    ) {
      // This has to come before the render, which may ask for the materials while it runs.
      materialsByTask.set(taskId, clip.materials ?? []);
      const { request, authority } = confirmedRender(clip, workspaceRoot, taskId);
      const result = await renderer.render(request, authority, controls);
      // The folder is derived from the same task and envelope hash that the request carries, so it
      // is known whatever the result says.
      return { ...result, output: join(workspaceRoot, renderScope(taskId, request.frozenEnvelopeHash)) };
    },
    close(): void {
      // The renderer goes first, so that it no longer works in the folder being deleted; the
      // retries help where a file stays busy for a moment.
      renderer.dispose();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
