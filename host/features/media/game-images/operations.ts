/*
 * Turns a request from the game-UI panel into one or several generated images, run in a thread of
 * its own. Blank wishes and unusable source pictures end as a failure in that thread, before any
 * image is ordered. What remains becomes a prompt from buildFigmaPrompt and goes out either as a
 * single image or as a batch.
 */
import type { GameUiRequest } from "../../../../shared/media/panel-images.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { validateFigmaSourceImagePath } from "../../../actions/native/image-files.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runInOwnThread } from "../agent-images/own-thread.ts";
import { runImageBatch, runSingleImage } from "../agent-images/run-images.ts";
import { buildFigmaPrompt } from "./game-prompts.ts";

const LABEL = "Game-UI-Panel 素材生成器";
const MAX_IMAGES = 8;

export function runFigmaImageGen(host: CorvantaBackendHost, request: GameUiRequest): Promise<SessionResponse> {
  const wish = request.prompt.trim();
  // A path of blanks becomes "" and counts as no source picture from here on.
  const sourceImagePath = request.sourceImagePath?.trim();
  const size = request.size || (sourceImagePath ? "1024x1024" : "1536x1024");
  return runInOwnThread(host, { panel: "figma_image", size }, wish, (session) => {
    if (!wish) {
      const reason = "提示词为空，请输入要生成的界面/资产描述。";
      return host.finalizeCommandFailure(session, "figma-image-gen-empty", LABEL, "image_gen", reason);
    }
    // A truthy result is the reason that the user gets to read.
    const fault = sourceImagePath && validateFigmaSourceImagePath(sourceImagePath);
    if (fault) {
      return host.finalizeCommandFailure(session, "figma-image-gen-source-invalid", LABEL, "image_gen edit", fault);
    }

    const prompt = buildFigmaPrompt(wish, request.template, { mode: sourceImagePath ? "asset-transform" : "generate" });
    const image = { prompt, size, filename: "" };
    // A missing, zero or non-numeric count becomes 1, 2.9 becomes 2 and 20 becomes 8. A negative
    // one stays negative and falls under the single-image case below.
    const count = Math.min(MAX_IMAGES, Math.floor(Number(request.count) || 1));
    // An edit yields one picture whatever the count, so a batch has 2 to 8 images.
    if (sourceImagePath || count < 2) return runSingleImage(host, session, { ...image, sourceImagePath }, null);

    const batchId = timedId("figma-batch");
    const images = Array.from({ length: count }, (_, index) => ({ ...image, id: `${batchId}-${index + 1}` }));
    return runImageBatch(host, session, images, batchId, null);
  });
}
