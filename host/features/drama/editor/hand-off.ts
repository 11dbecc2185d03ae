import type { DramaEditorHandoffState, DramaEditorView } from "../../../../shared/drama/delivery-records.ts";
import type { InDramaProject } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

/** Gives a finished film to the video editor. After the user has acted there, another call goes on where this one stopped. */
export async function handoffPromptCorvantaDramaEditor(
  host: CorvantaBackendHost,
  { projectId, baseUrl }: InDramaProject & { baseUrl: string },
): Promise<DramaEditorView> {
  const { outputUri, status } = dramaProject(host, projectId)?.delivery ?? {};
  if (!outputUri) throw new Error("请先导出成片与工程包");
  if (status === "draft") throw new Error("分镜或采用版本已修改，请重新导出后再交给剪辑器");
  if (host.dramaEditorBusy.has(projectId)) throw new Error("正在连接剪辑器，请等待");
  host.dramaEditorBusy.add(projectId);
  try {
    const { advanceDramaEditor } = await import("../prompt-corvanta-drama-editor.ts");
    await host.ensureDravelle(baseUrl);
    const project = dramaProject(host, projectId);
    if (project?.delivery.outputUri !== outputUri) throw new Error("请先导出成片与工程包");
    const state = stateFor(host, projectId, baseUrl, outputUri);
    if (state.baseUrl !== baseUrl) throw new Error("此交付已绑定另一剪辑器地址，请使用原地址继续");
    return await advanceDramaEditor({
      // The film that was asked for, also when a newer one is made meanwhile.
      project: { ...project },
      state,
      persist: () => host.schedulePersist(),
      ffprobePath: process.env.CORVANTA_FFPROBE_PATH || "ffprobe",
    });
  } finally {
    host.dramaEditorBusy.delete(projectId);
  }
}

/** A newer film begins anew. */
function stateFor(
  host: CorvantaBackendHost,
  projectId: string,
  baseUrl: string,
  deliveryUri: string,
): DramaEditorHandoffState {
  const known = host.dramaEditorHandoffs.get(projectId);
  if (known?.deliveryUri === deliveryUri) return known;
  const state: DramaEditorHandoffState = { baseUrl, phase: "new", uploaded: [], deliveryUri };
  host.dramaEditorHandoffs.set(projectId, state);
  return state;
}
