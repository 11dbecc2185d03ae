/*
 * Talks over HTTP to the service that turns a picture into a model. The id from the upload names
 * the task in the three later steps, and the task has to be executed before its status can lead to
 * a finished model. A refusal becomes an Error with the service's own words where there are some.
 */
import type { SplatService } from "../../../../../shared/creative/splat-service.ts";

export interface TaskStatus {
  /** "completed", "failed", or anything else while the service is at work. */
  status?: string;
  error?: string;
}

/** The four steps in which the service makes a model. */
export interface TaskService {
  /** Returns the id of the new task. */
  uploadImage(picture: File): Promise<string>;
  executeTask(taskId: string): Promise<void>;
  getTaskStatus(taskId: string): Promise<TaskStatus>;
  downloadPly(taskId: string): Promise<ArrayBuffer>;
}

export function createTaskService({ apiBaseUrl, outputDir, modelPath }: SplatService): TaskService {
  // The id is encoded to stay one path segment: "x/y" becomes "x%2Fy".
  const taskPath = (taskId: string) => `${apiBaseUrl}/tasks/${encodeURIComponent(taskId)}`;
  return {
    async uploadImage(picture) {
      const form = new FormData();
      form.append("file", picture, picture.name);
      const response = await fetch(`${apiBaseUrl}/upload`, { method: "POST", body: form });
      return (await parseJsonResponse<{ task_id: string }>(response)).task_id;
    },
    async executeTask(taskId) {
      const body = JSON.stringify({ output_dir: outputDir, model_path: modelPath });
      const headers = { "Content-Type": "application/json" };
      // The parsed answer is dropped, but it must be JSON: an accepted call with an empty body
      // rejects here.
      await parseJsonResponse(await fetch(`${taskPath(taskId)}/execute`, { method: "POST", headers, body }));
    },
    async getTaskStatus(taskId) {
      const response = await fetch(taskPath(taskId));
      // It keeps no model for ever.
      if (response.status === 404) return { status: "failed", error: await parseErrorMessage(response) };
      return parseJsonResponse(response);
    },
    async downloadPly(taskId) {
      const response = await fetch(`${taskPath(taskId)}/download`);
      if (!response.ok) throw new Error(await parseErrorMessage(response));
      return response.arrayBuffer();
    },
  };
}

async function parseJsonResponse<Body>(response: Response): Promise<Body> {
  if (!response.ok) throw new Error(await parseErrorMessage(response));
  return response.json();
}

async function parseErrorMessage(response: Response): Promise<string> {
  // A body that isn't JSON, such as an HTML page, counts as null, so that the status line below
  // can still be told.
  const body = await response.json().catch(() => null);
  // `||` also passes over an empty message, which `??` would keep.
  return String(body?.message || body?.error || `HTTP ${response.status}: ${response.statusText}`);
}
