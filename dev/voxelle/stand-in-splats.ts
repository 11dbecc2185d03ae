// The service that turns a picture into a model, in the four steps of the real one. It forgets everything when it ends.
import { randomUUID } from "node:crypto";
import { type Answer, bytes, json } from "../gateway/answer.ts";
import { type LoopbackServer, type ServiceRequest, startLoopbackServer } from "../practice/loopback-server.ts";
import { modelOfPicture } from "./picture-model.ts";

const API = "/sharp/api/v1";
/**
 * The first two status requests of a task say "processing" even if the model is finished by then.
 */
const POLLS_AT_WORK = 2;

/**
 * A task without a model has been uploaded but not executed.
 */
interface Task {
  picture: Buffer;
  polls: number;
  model?: Promise<Buffer>;
}

export interface StandInSplats {
  settings: Record<"apiBaseUrl" | "outputDir" | "modelPath", string>;
  server: LoopbackServer;
}

/**
 * Gives back no handle on the server; a caller that has to close it uses openStandInSplats.
 */
export async function startStandInSplats(): Promise<StandInSplats["settings"]> {
  return (await openStandInSplats()).settings;
}

export async function openStandInSplats(): Promise<StandInSplats> {
  const tasks = new Map<string, Task>();
  // Wrapping here gives the headers for pages to refusals and preflight answers too.
  const server = await startLoopbackServer(async (request) => readableByPages(await answer(tasks, request)));
  const settings = { apiBaseUrl: server.origin + API, outputDir: "/practice/results", modelPath: "/practice/model.pt" };
  return { settings, server };
}

async function answer(tasks: Map<string, Task>, request: ServiceRequest): Promise<Answer> {
  const { method, url } = request;
  if (method === "OPTIONS") return { status: 204 };
  const route = `${method} ${url.pathname.slice(API.length)}`;
  if (route === "POST /upload") return upload(tasks, request);
  // A route that doesn't match leaves the id empty. Ids are random UUIDs, so no task is found and
  // the answer is 404.
  const [, kind, id = "", step = ""] = /^(GET|POST) \/tasks\/([^/]+)(\/\w+)?$/.exec(route) ?? [];
  const task = tasks.get(decodeURIComponent(id));
  if (!task) return json({ message: "No such task." }, 404);
  if (kind === "POST" && step === "/execute") return execute(task, request);
  // This stands after the execute step, which sets the model, and before status and download,
  // which both need one.
  if (!task.model) return json({ message: "The task has not been started." }, 409);
  if (kind === "GET" && step === "") return status(task);
  if (kind === "GET" && step === "/download") return bytes(await task.model, "application/octet-stream");
  return json({ message: "No such step." }, 404);
}

async function upload(tasks: Map<string, Task>, { headers, bytes: body }: ServiceRequest): Promise<Answer> {
  // Response does the parsing of the multipart body, for which it needs the boundary in the
  // content type. A body it can't parse counts as an empty form and ends in the 422 below.
  const form = await new Response(body, { headers: { "content-type": headers["content-type"] ?? "" } })
    .formData()
    .catch(() => new FormData());
  const picture = form.get("file");
  if (!(picture instanceof Blob) || [...form].length !== 1) return json({ message: "One file is expected." }, 422);
  const id = randomUUID();
  tasks.set(id, { picture: Buffer.from(await picture.arrayBuffer()), polls: 0 });
  return json({ task_id: id });
}

function execute(task: Task, { headers, body }: ServiceRequest): Answer {
  // Another content type counts as an empty object and so gets 422. The two paths only have to be
  // present; the model is made from the uploaded picture alone.
  const paths = headers["content-type"] === "application/json" ? JSON.parse(body) : {};
  if (!paths.output_dir || !paths.model_path) return json({ message: "output_dir and model_path are required." }, 422);
  // Not awaited, so the answer goes out while the model is being made. Without the empty catch, a
  // failure before anyone asks for the status would be an unhandled rejection, which ends a Node
  // process by default.
  task.model = modelOfPicture(task.picture);
  // Its status tells of a failure.
  task.model.catch(() => {});
  return json({ status: "processing" });
}

async function status(task: Task): Promise<Answer> {
  // Counted before comparing: polls 1 and 2 say "processing", and poll 3 waits for the model to be
  // finished or to fail.
  if (++task.polls <= POLLS_AT_WORK) return json({ status: "processing" });
  return (task.model as Promise<Buffer>).then(
    () => json({ status: "completed" }),
    () => json({ status: "failed", error: "The picture can't be read." }),
  );
}

/**
 * The given headers are spread first, so these three win over any of the same name.
 */
const readableByPages = (given: Answer): Answer => ({
  ...given,
  headers: {
    ...given.headers,
    "access-control-allow-origin": "*",
    "access-control-allow-headers": "content-type",
    "access-control-allow-private-network": "true",
  },
});
