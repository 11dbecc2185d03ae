import { randomUUID } from "node:crypto";
import { IMAGE_TO_UI_TEXT_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiGeneratedAsset } from "../../../../shared/image-to-ui/operations.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { MAX_PNG_BYTES } from "../assets/picture-limits.ts";
import { ImageToUiError } from "../failure.ts";
import { isWithin } from "../projects/document-rules.ts";
import { type ImageToUiWorkspace, requireJobId, requireRecord } from "./workspace.ts";

/** Makes one picture after the user's consent, and keeps it with the uploads. */
export async function generateAsset(workspace: ImageToUiWorkspace, request: unknown): Promise<ImageToUiGeneratedAsset> {
  workspace.requireIdle();
  const { prompt, jobId: givenId } = requireRecord(request);
  if (!isNonBlank(prompt) || !isWithin(prompt, IMAGE_TO_UI_TEXT_LIMITS.assetPrompt)) {
    throw new ImageToUiError("invalid_request", "Invalid prompt");
  }
  const jobId = givenId === undefined ? randomUUID() : requireJobId(givenId);
  const { images, protect } = workspace.options;
  if (!images) throw new ImageToUiError("connection_required");

  const controller = new AbortController();
  const { signal } = controller;
  const status = { jobId, phase: "running", progress: 0, requestedVariants: 1, completedVariants: 0 } as const;
  return workspace.occupy(jobId, () =>
    workspace.follow({ status, controller }, async () => {
      // A picture that finds no room would be paid for and lost.
      workspace.inputs.requireRoom(1, MAX_PNG_BYTES, workspace.retainedInputIds());
      const { promise: settled, resolve: settle } = Promise.withResolvers<void>();
      try {
        const picture = await images.generate({ prompt, signal, onRequestStarted: () => protect(settled) });
        if (signal.aborted || !workspace.options.isEnabled()) throw new ImageToUiError("cancelled");
        const { data, name, mimeType, sha256 } = picture;
        const [input] = await workspace.storePaid(() =>
          workspace.inputs.upload([{ name, mimeType, data }], workspace.retainedInputIds()),
        );
        workspace.addLatestInput(input!.id);
        return { jobId, input: input!, data, sha256 };
      } finally {
        settle();
      }
    }),
  );
}
