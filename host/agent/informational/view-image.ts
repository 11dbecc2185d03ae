/*
 * Loads an image from a path into the host's image store and returns it with a line of text for
 * the model. The file guard is asked before the load, after it, and for the final result. Whatever
 * throws on the way ends the step as failed and becomes the call's error result.
 */
import { basename } from "node:path";
import { toolErrorResult, toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createFileAuthorityGuard } from "./file-authority-guard.ts";
import { type InformationalCall, withEvidenceLine } from "./informational-call.ts";

export async function viewImage(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, step } = call;
  const path = toolInputString(toolCall, "path") ?? "";
  step.push("正在查看图片", path, "active");
  try {
    const guard = createFileAuthorityGuard(host, call);
    guard.check();
    const image = await host.contextImageStore.storeFile(path, basename(path));
    // Loading takes time, so the permission that held before it has to hold still before the view
    // is recorded.
    guard.check();
    const shown = `${path} (${image.width}x${image.height})`;
    const content = withEvidenceLine(`Image loaded: ${shown}`, recordView(call, path, image.blobId));
    step.push("view_image 已完成", shown, "done");
    return guard.approve({ tool_use_id: toolCall.id, content, is_error: false, image });
  } catch (error) {
    step.push("view_image 失败", errorMessage(error), "failed");
    return toolErrorResult(toolCall, `view_image failed: ${errorMessage(error)}`);
  }
}

/**
 * Null without a ledger, or when the path doesn't resolve to one resource; the image is still
 * shown then. The blob's id stands in for the content, so the record holds no image bytes.
 */
function recordView({ toolCall, ledger, round }: InformationalCall, path: string, blobId: string): string | null {
  const resolution = ledger?.resolveReadTarget({ requestedPath: path });
  if (!ledger || resolution?.kind !== "resolved") return null;
  const { resource } = resolution;
  return ledger.recordRead({ toolActionId: toolCall.id, toolName: "view_image", resource, round, content: blobId }).id;
}
