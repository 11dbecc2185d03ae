// A model server of the person's own behind the practice gateway, which lists its models in the gateway's form and passes
// the model calls through as they stream.
import type { ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { isNonBlank, isRecord } from "../../shared/rules.ts";
import type { GatewayModel } from "./account-book.ts";

export interface ModelServer {
  models: GatewayModel[];
  /** True for the path of a model call. The key of the user opens other routes too, which nobody gets to use. */
  takes(path: string): boolean;
  passThrough(path: string, body: Record<string, unknown>, response: ServerResponse): Promise<void>;
}

/** The protocols in the order in which they are preferred, each with the endpoint type that makes the application speak it. */
const wires = { "/chat/completions": "openai", "/responses": "openai-response", "/messages": "anthropic" } as const;

/** Fails with one line that says what is wrong with the address or the key. */
export async function connectModelServer(address: string, key = ""): Promise<ModelServer> {
  if (!/^https?:\/\//.test(address) || !URL.canParse(address))
    throw new Error(`CORVANTA_MODEL_URL is no web address: ${address}`);
  const plain = address.replace(/\/+$/, "");
  const base = /\/v\d\w*(?:\/|$)/.test(new URL(plain).pathname) ? plain : `${plain}/v1`;
  const headers = {
    "content-type": "application/json",
    "anthropic-version": "2023-06-01",
    ...(key && { authorization: `Bearer ${key}`, "x-api-key": key }),
  };
  const ask = (path: string, body?: unknown, signal = AbortSignal.timeout(15_000)) =>
    fetch(base + path, {
      headers,
      signal,
      redirect: "manual",
      ...(body ? { method: "POST", body: JSON.stringify(body) } : {}),
    });

  const listed = await ask("/models").catch((error) => {
    throw new Error(`Nothing answers at ${base} (${error.cause?.code ?? error.name}). Check CORVANTA_MODEL_URL.`);
  });
  // An empty call costs nothing: a server that speaks the protocol refuses its body, any other its path.
  const probes = await Promise.all(
    Object.keys(wires).map(async (path) => [path, (await ask(path, {})).status] as const),
  );
  const spoken = probes.filter(([, status]) => ![404, 405, 501].includes(status));
  // Some servers list their models for everybody.
  if ([listed.status, spoken[0]?.[1]].some((status) => status === 401 || status === 403)) {
    throw new Error(`${base} refuses ${key ? "the key" : "calls without a key"}. Check CORVANTA_MODEL_KEY.`);
  }
  const ids = modelIds(await listed.json().catch(() => null));
  const wire = spoken[0]?.[0] as keyof typeof wires | undefined;
  if (ids.length === 0 || !wire)
    throw new Error(`${base} lists no models or takes no model calls. Check CORVANTA_MODEL_URL.`);

  // The application calls every "gpt-" model on the Responses protocol, so such a model needs another name without it.
  const speaksResponses = spoken.some(([path]) => path === "/responses");
  const shownId = (id: string) => (/^gpt-/i.test(id) && !speaksResponses ? `own-${id}` : id).toLowerCase();
  const ownIds = new Map(ids.map((id) => [shownId(id), id]));
  return {
    models: [...ownIds.keys()].map((id) => ({
      id,
      supported_endpoint_types: [/embed/.test(id) ? "embeddings" : wires[wire]],
    })),
    takes: (path) => [...Object.keys(wires), "/embeddings"].some((route) => path === `/v1${route}`),
    async passThrough(path, body, response) {
      const left = new AbortController();
      response.once("close", () => left.abort());
      const model = ownIds.get(String(body.model).toLowerCase()) ?? body.model;
      const answer = await ask(path.replace(/^\/v1/, ""), { ...body, model }, left.signal);
      response.writeHead(answer.status, { "content-type": answer.headers.get("content-type") ?? "application/json" });
      // When either side breaks off, the pipeline ends the other, which is all that there is to tell.
      await pipeline(answer.body ?? [], response).catch(() => {});
    },
  };
}

function modelIds(list: unknown): string[] {
  const rows = isRecord(list) && Array.isArray(list.data) ? list.data : [];
  return rows.flatMap((row) => (isRecord(row) && isNonBlank(row.id) ? [row.id] : []));
}
