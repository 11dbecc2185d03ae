/*
 * Takes film orders and answers the reads of their status and content. If the user's server has a
 * video model, the order goes there and nothing is kept here. Otherwise `create` stores a task,
 * charges for it and answers at once, while the film is drawn in the background and later put into
 * that same task. Reads look in the task map first, then at the id's prefix, and turn to the
 * user's server last.
 */
import { randomUUID } from "node:crypto";
import { type Answer, bytes, json, refusal } from "../answer.ts";
import type { RouteRequest, Routes } from "../routes.ts";
import { makeFilm } from "./drawing.ts";
import { type MediaServices, refusalOfOrder, unreachable } from "./media-services.ts";
import { type FilmOrder, readFilmOrder } from "./orders.ts";
import { createRealFilm, passedOn } from "./real-models.ts";

/**
 * `film` and `error` are both missing while the film is drawn, and just one of them is set
 * afterwards.
 */
interface Task {
  order: FilmOrder;
  createdAt: number;
  reads: number;
  film?: Buffer;
  error?: string;
}

const PRACTICE_PREFIX = "video_practice_";
const DOLLARS_PER_SECOND = 0.05;

export function videoRoutes(services: MediaServices): Routes {
  const { book, modelServer, observe } = services;
  const tasks = new Map<string, Task>();

  async function create({ body, requestId }: RouteRequest): Promise<Answer> {
    const order = await readFilmOrder(body);
    const refused = refusalOfOrder(services, order, "video");
    if (refused) return refused;
    observe?.("video ordered", order.prompt);
    // This returns before a task or a charge is made, so later reads of such a film find no task
    // and go on to the server.
    if (modelServer?.videoModel) return createRealFilm(modelServer, modelServer.videoModel, order).catch(unreachable);
    const id = PRACTICE_PREFIX + randomUUID();
    const task: Task = { order, createdAt: Math.floor(Date.now() / 1_000), reads: 0 };
    tasks.set(id, task);
    // Eight seconds cost 0.40, but a practice film is free as soon as a model server is connected.
    book.chargeMedia(order.model, modelServer ? 0 : order.seconds * DOLLARS_PER_SECOND, requestId, id);
    // Not awaited, so the order is answered as "queued". The second handler turns a failed drawing
    // into the task's error instead of an unhandled rejection.
    makeFilm(order.prompt, order.size, order.seconds, id).then(
      (film) => Object.assign(task, { film }),
      (error: Error) => Object.assign(task, { error: error.message }),
    );
    return json(recordOf(id, task));
  }

  /** Answers a read of the task from `respond`, or else from the user's server. */
  const read = (respond: (id: string, task: Task) => Answer) => (request: RouteRequest) => {
    const id = request.params.id!;
    const task = tasks.get(id);
    if (task) return respond(id, task);
    // The prefix still marks a practice film whose task went with an earlier run, so its read ends
    // as failed and isn't sent to the user's server.
    if (id.startsWith(PRACTICE_PREFIX)) {
      const error = { code: "practice_gateway_restarted", message: "Practice films end with the application." };
      return json({ id, object: "video", status: "failed", error });
    }
    // An id with a slash or a percent sign is refused here, because the path is passed on as it
    // came.
    if (!modelServer || !/^\w[\w.:-]*$/.test(id)) return refusal(404, "not_found", "There is no such video.");
    return modelServer
      .call(request.path.replace(/^\/v1/, ""))
      .then((response) => passedOn(modelServer, response))
      .catch(unreachable);
  };

  return {
    "POST /v1/videos": create,
    "GET /v1/videos/:id": read((id, task) => {
      observe?.("video polled", task.order.prompt);
      task.reads += 1;
      return json(recordOf(id, task));
    }),
    "GET /v1/videos/:id/content": read((_, { film, order }) => {
      // Content depends on the film alone, not on the number of status reads.
      observe?.("video fetched", order.prompt);
      return film ? bytes(film, "video/mp4") : refusal(400, "video_not_ready", "The video is not ready yet.");
    }),
  };
}

/** No task is done before its second status read. */
function recordOf(id: string, { order, createdAt, reads, film, error }: Task) {
  // The order's own answer shows no reads, the first poll one. An error outranks both the count
  // and the film.
  const isDone = film !== undefined && reads >= 2;
  return {
    id,
    object: "video",
    model: order.model,
    prompt: order.prompt,
    status: error ? "failed" : isDone ? "completed" : reads > 0 ? "in_progress" : "queued",
    progress: isDone ? 100 : 0,
    created_at: createdAt,
    completed_at: isDone ? Math.floor(Date.now() / 1_000) : null,
    expires_at: null,
    seconds: String(order.seconds),
    size: `${order.size.width}x${order.size.height}`,
    remixed_from_video_id: null,
    error: error ? { code: "generation_failed", message: error } : null,
  };
}
