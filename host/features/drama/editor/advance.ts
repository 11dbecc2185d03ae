/*
 * Hands the files of a delivery to the editor one after another over MCP. `state` carries the
 * progress from call to call: the session, the files already imported and the phase. It is
 * persisted after each import, so a call that stops midway is taken up by the next without
 * repeating finished files. A lost session is reopened once, and a wait for the user becomes a
 * view instead of an error.
 */
import { dirname, join } from "node:path";
import type {
  DramaArtifactKind,
  DramaDeliveryArtifact,
  DramaEditorHandoffState,
  DramaEditorView,
} from "../../../../shared/drama/delivery-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { runProgram } from "../../../core/programs/run-program.ts";
import { createEditorExchange, type EditorExchange, EditorRefusal, SessionLostError } from "./mcp-exchange.ts";

/**
 * Offered when a session opens, and assumed when the editor's answer names no version.
 */
const PROTOCOL_VERSION = "2025-06-18";
/** The film first: with it alone the user can begin. */
const order: readonly DramaArtifactKind[] = ["mp4", "srt", "project"];

export interface EditorHandoff {
  project: DramaProjectDocument;
  /** Changed in place. */
  state: DramaEditorHandoffState;
  /**
   * Must follow a change to `state`, or the progress is lost with the process.
   */
  persist(): void;
  ffprobePath: string;
}

/** Brings a film with its subtitles and its project file into the editor, from wherever an earlier call got to. */
export async function advanceDramaEditor(handoff: EditorHandoff): Promise<DramaEditorView> {
  const { state, persist } = handoff;
  const editor = createEditorExchange(state, persist);
  try {
    await importAll(editor, handoff);
  } catch (error) {
    if (error instanceof SessionLostError) {
      // Without the id, `importAll` opens a new session and skips what `uploaded` already holds.
      // This second try runs inside the catch, so whatever it throws, even another lost session,
      // goes to the caller.
      delete state.mcpSessionId;
      await importAll(editor, handoff);
    } else if (error instanceof EditorRefusal && error.waitsForUser) {
      // `dramaEditorView` has no entry for "importing", so the user sees "needs_attention" with
      // the editor's own message.
      Object.assign(state, { phase: "importing", message: error.message });
      persist();
    } else {
      throw error;
    }
  }
  return dramaEditorView(state);
}

async function importAll(
  editor: EditorExchange,
  { project, state, persist, ffprobePath }: EditorHandoff,
): Promise<void> {
  if (!state.mcpSessionId) await openSession(editor, state, persist);
  // `toSorted` leaves the project's own list alone. Given srt and mp4, the mp4 goes first.
  const artifacts = (project.delivery.artifacts ?? []).toSorted(
    (one, other) => order.indexOf(one.kind) - order.indexOf(other.kind),
  );
  const folder = dirname(state.deliveryUri);
  for (const artifact of artifacts) {
    // Recognised by content, not by name or kind: two files with the same digest are imported
    // once.
    const known = state.uploaded.find(({ sha256 }) => sha256 === artifact.sha256);
    if (known?.assetId) continue;
    // The other files lie beside the film: "/films/final.mp4" and "final.srt" give
    // "/films/final.srt".
    const path = artifact.kind === "mp4" ? state.deliveryUri : join(folder, artifact.relativePath);
    const measured = artifact.kind === "mp4" ? await measureFilm(path, ffprobePath) : {};
    const { assetId, editorUrl } = await editor.tool("import_media", {
      ...describe(project, artifact, path),
      ...measured,
    });
    // Thrown before the file is noted as uploaded, so the next call sends it again.
    if (!isNonBlank(assetId)) throw new Error("Dravelle 返回无效响应");
    state.uploaded.push({ kind: artifact.kind, sha256: artifact.sha256, assetId });
    // An answer without an address keeps the one from an earlier file; the editor's base address
    // is the last resort.
    state.editorUrl = isNonBlank(editorUrl) ? editorUrl : (state.editorUrl ?? state.baseUrl);
    // Set after each file, so once the film is in, the view says "ready" even if the subtitles
    // then fail.
    Object.assign(state, { phase: "editor", message: "成片已在 Dravelle 中，可以开始剪辑" });
    persist();
  }
  Object.assign(state, { phase: "complete", message: "成片、字幕和工程文件已全部导入 Dravelle" });
  persist();
}

/** The digest lets the editor recognise a file whose import it has already done, when its answer was lost. */
const describe = (project: DramaProjectDocument, { kind, sha256, bytes }: DramaDeliveryArtifact, path: string) => ({
  projectId: project.id,
  projectTitle: project.title,
  deliveryId: project.delivery.id,
  kind,
  path,
  sha256,
  bytes,
});

async function openSession(editor: EditorExchange, state: DramaEditorHandoffState, persist: () => void): Promise<void> {
  // The version belonged to the earlier session and must not outlast it into the new handshake.
  delete state.protocolVersion;
  const { protocolVersion } = await editor.rpc("initialize", {
    protocolVersion: PROTOCOL_VERSION,
    capabilities: {},
    clientInfo: { name: "corvanta", version: "1" },
  });
  state.protocolVersion = isNonBlank(protocolVersion) ? protocolVersion : PROTOCOL_VERSION;
  persist();
  // MCP wants this notification after the answer to `initialize` and before normal requests; as a
  // notification it gets no reply.
  await editor.rpc("notifications/initialized", {}, true);
}

/** The editor can measure the film itself when this machine can't. */
async function measureFilm(path: string, ffprobePath: string): Promise<Record<string, unknown>> {
  const fields = "format=duration:stream=width,height,r_frame_rate";
  const args = ["-v", "error", "-select_streams", "v:0", "-show_entries", fields, "-of", "json", path];
  const { stdout, exitCode } = await runProgram(ffprobePath, args, { timeoutMs: 30_000 });
  if (exitCode !== 0) return {};
  const { format, streams } = JSON.parse(stdout);
  // ffprobe gives the frame rate as a fraction in text, such as "30000/1001", which is passed on
  // unchanged, and the duration as text, hence the `Number`.
  const [{ width, height, r_frame_rate: frameRate }] = streams;
  return { width, height, frameRate, durationSeconds: Number(format.duration) };
}

/**
 * Phases without an entry in the table, such as "new" and "importing", count as "needs_attention".
 */
export function dramaEditorView({ phase, message, editorUrl, uploaded }: DramaEditorHandoffState): DramaEditorView {
  const statuses: Record<string, DramaEditorView["status"]> = { complete: "complete", editor: "ready" };
  return {
    status: statuses[phase] ?? "needs_attention",
    message: message ?? "请打开 Dravelle 工程后继续导入",
    editorUrl: editorUrl ?? null,
    importedCount: uploaded.filter(({ assetId }) => assetId).length,
  };
}
