// A gateway on loopback that speaks what the application needs of one. Tests script what it answers and read what it
// was asked; without a script a practice partner answers.

import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { type AccountBook, createAccountBook, type GatewayModel, languageModels } from "./account-book.ts";
import { type Answer, deliver, json, refusal } from "./answer.ts";
import * as listedFeatures from "./features.ts";
import type { ModelRequest } from "./model-call.ts";
import { type ModelReply, type Wire, writeOut } from "./model-call.ts";
import { type ModelServer, mediaModels, ownServerRoutes } from "./model-server.ts";
import { isFromWebPage } from "./own-callers.ts";
import { practiceReply } from "./practice-partner.ts";
import { createRouter, type GatewayFeature } from "./routes.ts";
import { chatWire } from "./wires/chat.ts";
import { embeddingsOf } from "./wires/embeddings.ts";
import { messagesWire } from "./wires/messages.ts";
import { nativePath, nativeWire } from "./wires/native.ts";
import { refusalOfReply, refusalOfRequest } from "./wires/request-rules.ts";
import { responsesWire } from "./wires/responses.ts";
import { type ServerHabit, type ServerHabitName, serverHabits } from "./wires/server-habits.ts";

/** The one key that the gateway knows unless it is started with another. */
export const practiceKey = "sk-corvanta-practice-key";

export interface StandInGatewayOptions {
  /** A free one when absent. */
  port?: number;
  key?: string;
  models?: readonly GatewayModel[];
  /** How long the practice partner waits between two pieces of an answer. */
  pauseMs?: number;
  /** Replies in place of the practice partner when nothing is scripted. */
  partner?(request: ModelRequest): ModelReply;
  /** Its models are offered, and it answers the model calls in place of the practice partner. */
  modelServer?: ModelServer;
  /** Whose routes it has, in place of the listed features. */
  features?: readonly GatewayFeature[];
}

export interface AskedRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  headers: IncomingHttpHeaders;
  /** Parsed when it is JSON; its text when it only claims to be; `FormData` when it is multipart; else its bytes. */
  body: unknown;
}

export interface StandInGateway {
  readonly origin: string;
  /** Every request so far, refused ones included. */
  readonly asked: AskedRequest[];
  /** The model calls among them, whatever protocol carried them. */
  readonly modelRequests: ModelRequest[];
  /** The next model calls get these, in order: a model's reply, or any answer at all, such as a failure. */
  scriptReplies(...replies: (ModelReply | Answer)[]): void;
  /** The next requests to a path get these in place of its usual answer. */
  scriptAnswers(path: string, ...answers: Answer[]): void;
  /** From now on every model takes only so many tokens, whatever the list of models says. */
  limitWindow(tokens: number): void;
  /** From now on it behaves like a server with this habit. */
  imitate(habit: ServerHabitName): void;
  close(): Promise<void>;
}

const wires: Readonly<Record<string, Wire>> = {
  "POST /v1/chat/completions": chatWire,
  "POST /v1/responses": responsesWire,
  "POST /v1/messages": messagesWire,
};

const accountRoutes: Readonly<Record<string, (book: AccountBook, asked: AskedRequest) => Answer>> = {
  "GET /v1/models": (book) => book.listModels(),
  "GET /api/status": (book) => book.status(),
  "GET /api/pricing": (book) => book.pricing(),
  "GET /api/usage/token/": (book) => book.usage(),
  "GET /api/log/token": (book, { query }) => book.log(query),
  "POST /v1/embeddings": (_, { body }) => json(embeddingsOf(body as Record<string, unknown>)),
};

export async function startStandInGateway(options: StandInGatewayOptions = {}): Promise<StandInGateway> {
  const {
    port = 0,
    key = practiceKey,
    modelServer,
    models = [...(modelServer ? [] : languageModels), ...mediaModels(modelServer)],
    pauseMs = 0,
    partner = practiceReply,
  } = options;
  const book = createAccountBook(models);
  const features: readonly GatewayFeature[] = options.features ?? Object.values(listedFeatures);
  const findRoute = createRouter([
    modelServer ? ownServerRoutes(modelServer) : {},
    ...features.map((feature) => feature.routes?.({ book, modelServer }) ?? {}),
  ]);
  const asked: AskedRequest[] = [];
  const modelRequests: ModelRequest[] = [];
  const scriptedReplies: (ModelReply | Answer)[] = [];
  const scriptedAnswers = new Map<string, Answer[]>();
  let window: { context_window: number } | undefined;
  let habit: ServerHabit = {};
  let callsWithHabit = 0;

  function answer(request: AskedRequest, requestId: string): Answer | Promise<Answer> {
    const scripted = scriptedAnswers.get(request.path)?.shift();
    if (scripted) return scripted;
    const found = findRoute(request);
    if (found && (!found.needsKey || keyOf(request.headers) === key)) return found.answer(requestId);
    if (keyOf(request.headers) !== key) return refusal(401, "invalid_api_key", "This key is not known here.");
    const route = `${request.method} ${request.path}`;
    const wire = wires[route];
    if (wire) return callModel(wire, request, requestId);
    const [, model] = nativePath.exec(request.path) ?? [];
    if (model) return callModel(nativeWire, { ...request, body: { ...Object(request.body), model } }, requestId);
    return accountRoutes[route]?.(book, request) ?? refusal(404, "not_found", `Nothing answers ${route} here.`);
  }

  function callModel(wire: Wire, request: AskedRequest, requestId: string): Answer {
    const body = request.body as Record<string, unknown>;
    if (!body.model) return refusal(400, "invalid_request", "No model given.");
    const call = wire.read(body);
    modelRequests.push(call);
    const model = book.model(call.model);
    if (!model) return refusal(404, "model_not_found", `There is no model ${call.model}.`);
    const refused =
      refusalOfRequest(request.path, body, call, { ...model, ...window }) ??
      habit.refuse?.(call, body, callsWithHabit++);
    if (refused) return refused;
    const reply = scriptedReplies.shift() ?? { pauseMs, ...partner(call) };
    if ("status" in reply) return reply;
    const unplayable = refusalOfReply(reply, call);
    if (unplayable) return unplayable;
    const plain = writeOut(habit.rewrite?.(reply) ?? reply, requestId, Math.ceil(JSON.stringify(body).length / 4));
    const written = habit.rearrange?.(plain) ?? plain;
    book.charge(model, written, requestId);
    const { delayMs, heldUntil, heldMidway, pauseMs: pause, cut } = reply;
    const sent = wire.write(written, habit.mistakesForm ? { ...call, stream: !call.stream } : call);
    if (habit.resend && Array.isArray(sent.body)) sent.body = sent.body.map(habit.resend);
    return { ...sent, delayMs, heldUntil, heldMidway, pauseMs: pause, cut };
  }

  async function serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (isFromWebPage(incoming)) return deliver(response, refusal(403, "forbidden", "Web pages may not call here."));
    const request = await read(incoming);
    if (modelServer?.takes(request.path) && request.method === "POST" && keyOf(request.headers) === key) {
      return modelServer
        .passThrough(request.path, request.body as Record<string, unknown>, response)
        .catch((error) => deliver(response, refusal(502, "model_server_unreachable", String(error.cause ?? error))));
    }
    asked.push(request);
    const requestId = `request-${asked.length}`;
    response.setHeader("x-oneapi-request-id", requestId);
    await deliver(response, await answer(request, requestId));
  }

  const server = createServer((incoming, response) => {
    serve(incoming, response).catch((error) => deliver(response, refusal(400, "invalid_request", String(error))));
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", failed).listen(port, "127.0.0.1", listening);
  });

  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    modelRequests,
    scriptReplies: (...replies) => void scriptedReplies.push(...replies),
    scriptAnswers: (path, ...answers) =>
      void scriptedAnswers.set(path, [...(scriptedAnswers.get(path) ?? []), ...answers]),
    limitWindow(tokens) {
      window = { context_window: tokens };
    },
    imitate(name) {
      habit = serverHabits[name];
      callsWithHabit = 0;
    },
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

function keyOf(headers: IncomingHttpHeaders): string | undefined {
  return headers.authorization?.replace(/^Bearer /, "") ?? headers["x-api-key"]?.toString();
}

async function read(incoming: IncomingMessage): Promise<AskedRequest> {
  const { method = "GET", headers } = incoming;
  const { pathname, searchParams } = new URL(incoming.url ?? "/", "http://127.0.0.1");
  const body = await decoded(await buffer(incoming), headers["content-type"] ?? "");
  return { method, path: pathname, query: Object.fromEntries(searchParams), headers, body };
}

function decoded(bytes: Buffer<ArrayBuffer>, type: string): unknown {
  if (type.startsWith("multipart/")) return new Response(bytes, { headers: { "content-type": type } }).formData();
  return type.includes("json") ? parsed(bytes.toString("utf8")) : bytes;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
