// A model server of the user's own behind the practice gateway, which lists its models in the gateway's form and passes
// the model calls through as they stream.
import type { ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { withoutKey } from "../../host/providers/provider-errors.ts";
import { requestFailure } from "../../host/providers/transport/http/http-failure.ts";
import { patientFetch } from "../../host/providers/transport/http/patient-fetch.ts";
import { splitLogin } from "../../host/providers/wire/provider-address.ts";
import { type MediaKind, ownMediaModel, VELMORA_MEDIA_MODELS } from "../../shared/account/media-models.ts";
import { type GatewayModel, mediaModel, modelList, practiceAccount } from "./account-book.ts";
import { type Answer, deliver, json, refusal } from "./answer.ts";
import { readModelList } from "./model-list.ts";
import type { Routes } from "./routes.ts";

/** The server's own names of the models that make pictures and films in place of the practice drawings. */
export interface MediaModels {
  imageModel?: string;
  videoModel?: string;
}

const MEDIA_TIMEOUT_MS = 840_000;

export interface ModelServer extends MediaModels {
  /** Asks the server. Fails with one line that says what is wrong with the address or the key, or that it is away. */
  listModels(): Promise<GatewayModel[]>;
  /** True for the path of a model call. The key of the user opens other routes too, which nobody gets to use. */
  takes(path: string): boolean;
  passThrough(path: string, body: Record<string, unknown>, response: ServerResponse): Promise<void>;
  /** For media. A form goes as it is, any other body as JSON. */
  call(path: string, body?: object): Promise<Response>;
  /** A refusal in one line, without the key. */
  describe(response: Response, text: string): string;
}

/** The protocols in the order in which they are preferred, each with the endpoint type that makes the application speak it. */
const wires = { "/chat/completions": "openai", "/responses": "openai-response", "/messages": "anthropic" } as const;

/** Nothing is wrong with the settings: the server doesn't answer now, or isn't ready. */
export class ModelServerAwayError extends Error {}

export function connectModelServer(given: string, key = "", mediaModels: MediaModels = {}): ModelServer {
  const { address, login } = splitLogin(given);
  // The address isn't repeated: a mistyped one can hold a password.
  if (!/^https?:\/\//.test(address) || !URL.canParse(address))
    throw new Error("CORVANTA_MODEL_URL is no web address, which begins with http:// or https://.");
  const plain = address.replace(/\/+$/, "");
  const base = /\/v\d\w*(?:\/|$)/.test(new URL(plain).pathname) ? plain : `${plain}/v1`;
  const headers = {
    "anthropic-version": "2023-06-01",
    ...(key && { authorization: `Bearer ${key}`, "x-api-key": key }),
    ...(login && { authorization: login }),
  };
  const [secret, setting] = login ? ["the login", "CORVANTA_MODEL_URL"] : ["the key", "CORVANTA_MODEL_KEY"];
  const ask = (path: string, body?: unknown, signal = AbortSignal.timeout(15_000)) =>
    patientFetch(base + path, {
      headers: body instanceof FormData ? headers : { ...headers, "content-type": "application/json" },
      signal,
      redirect: "manual",
      ...(body ? { method: "POST", body: body instanceof FormData ? body : JSON.stringify(body) } : {}),
    });

  const probe = async (path: string, body?: unknown): Promise<Probe> => {
    try {
      const response = await ask(path, body);
      const text = await response.text();
      return {
        path,
        status: response.status,
        text,
        said: requestFailure(`${path} answers`, response, text, key).message,
      };
    } catch (error) {
      const { cause, name } = error as Error & { cause?: NodeJS.ErrnoException };
      throw new ModelServerAwayError(`Nothing answers at ${base} (${cause?.code ?? name}). Check CORVANTA_MODEL_URL.`);
    }
  };

  let ownIds: Map<string, string> | undefined;
  async function listModels(): Promise<GatewayModel[]> {
    const listed = await probe("/models");
    // An empty call costs nothing: a server that speaks the protocol refuses its body, any other its path.
    const calls = await Promise.all(Object.keys(wires).map((path) => probe(path, {})));
    const spoken = calls.filter(({ status }) => ![404, 405, 501].includes(status));
    // Some servers list their models for everybody.
    const keyRefusal = [listed, ...spoken.slice(0, 1)].find(refusesKey);
    if (keyRefusal) {
      const refused = key || login ? secret : "calls without a key";
      throw new Error(`${base} refuses ${refused}. Check ${setting}. ${keyRefusal.said}`);
    }
    if (listed.status === 429 || listed.status >= 500) {
      throw new ModelServerAwayError(`${base} is not ready. ${listed.said}`);
    }
    const models = readModelList(
      parsed(listed.text),
      spoken.some(({ path }) => path === "/responses"),
      Object.values(mediaModels),
    );
    const advice = listed.status === 200 ? "Load one, or check CORVANTA_MODEL_URL." : "Check CORVANTA_MODEL_URL.";
    if (models.length === 0) throw new Error(`${base} lists no models. ${advice} ${listed.said}`);
    const wire = spoken[0]?.path as keyof typeof wires | undefined;
    if (!wire) throw new Error(`${base} takes no model calls. Check CORVANTA_MODEL_URL. ${calls[0]?.said}`);

    ownIds = new Map(models.map(({ id, ownId }) => [id, ownId]));
    return models.map(({ id, contextWindow }) => ({
      id,
      supported_endpoint_types: [/embed/.test(id) ? "embeddings" : wires[wire]],
      ...(contextWindow && { context_window: contextWindow }),
    }));
  }

  /** As the server wrote it, but some servers repeat the key that they refuse. */
  function passedRefusal(answer: Response, text: string): Answer {
    // With status 401 the application would ask for another key of the gateway.
    if (answer.status === 401) {
      const { reason } = requestFailure("", answer, text, key).failure;
      const advice = `Check ${setting} and start again.`;
      return refusal(403, "model_server_key", `Your model server refuses ${secret}. ${advice} ${reason}`);
    }
    return { status: answer.status, headers: typeOf(answer), body: withoutKey(text, key) };
  }

  /** Some servers refuse within the stream. A line is passed on once it is whole, or the key could be in two pieces. */
  async function* withoutKeyInLines({ body }: Response): AsyncGenerator<string> {
    const decoder = new TextDecoder();
    let rest = "";
    for await (const piece of body ?? []) {
      const text = decoder.decode(piece, { stream: true });
      const end = text.lastIndexOf("\n") + 1;
      if (end > 0) yield withoutKey(rest + text.slice(0, end), key);
      rest = end > 0 ? text.slice(end) : rest + text;
    }
    yield withoutKey(rest, key);
  }

  return {
    listModels,
    ...mediaModels,
    call: (path, body) => ask(path, body, AbortSignal.timeout(MEDIA_TIMEOUT_MS)),
    describe: (response, text) => requestFailure("Your model server answers", response, text, key).message,
    takes: (path) => [...Object.keys(wires), "/embeddings"].some((route) => path === `/v1${route}`),
    async passThrough(path, body, response) {
      const left = new AbortController();
      response.once("close", () => left.abort());
      if (!ownIds) await listModels();
      const model = ownIds?.get(String(body.model).toLowerCase()) ?? body.model;
      const answer = await ask(path.replace(/^\/v1/, ""), { ...body, model }, left.signal);
      if (!answer.ok) return deliver(response, passedRefusal(answer, await answer.text()));
      response.writeHead(answer.status, typeOf(answer));
      // When either side breaks off, the pipeline ends the other, which is all that there is to tell.
      await pipeline(withoutKeyInLines(answer), response).catch(() => {});
    },
  };
}

/** The media models that a gateway offers: practice ones, unless the user's server has one of its own. */
export const mediaModels = ({ imageModel, videoModel }: MediaModels = {}): GatewayModel[] =>
  [...modelsOf("image", imageModel), ...modelsOf("video", videoModel)].map(mediaModel);

const modelsOf = (kind: MediaKind, own?: string) =>
  own
    ? [ownMediaModel(kind, own.replace(/[^\w.:/@+-]+/g, "-").slice(0, 200))]
    : VELMORA_MEDIA_MODELS.filter((model) => model.kind === kind);

/** What differs where the user's own server answers the model calls: it has the models, and nobody counts what they cost. */
export const ownServerRoutes = (server: ModelServer): Routes => ({
  "GET /v1/models": () =>
    server.listModels().then(
      (models) => modelList([...models, ...mediaModels(server)]),
      (error: Error) => refusal(503, "model_server_unavailable", error.message),
    ),
  "GET /api/pricing": () => json({ success: true, data: [] }),
  "GET /api/usage/token/": () => json({ success: true, data: { account: practiceAccount } }),
});

interface Probe {
  path: string;
  status: number;
  text: string;
  /** The status and the server's words, without the key. */
  said: string;
}

const typeOf = ({ headers }: Response) => ({ "content-type": headers.get("content-type") ?? "application/json" });

/** Google and xAI refuse a wrong key with 400. */
const refusesKey = ({ status, text }: Probe) =>
  status === 401 || status === 403 || (status === 400 && /api[ _-]?key|authorization/i.test(text));

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
