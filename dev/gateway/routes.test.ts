import { expect, onTestFinished, test } from "vitest";
import { bytes, json } from "./answer.ts";
import type { GatewayFeature } from "./routes.ts";
import { practiceKey, startStandInGateway } from "./stand-in-gateway.ts";

const shelf: GatewayFeature = {
  routes() {
    // Lives as long as the routes do, so the upload and the later download share it.
    const files = new Map<string, File>();
    return {
      "POST /v1/shelves/:shelf": ({ body, params, origin }) => {
        const uploads = (body as FormData).getAll("image[]") as File[];
        for (const file of uploads) files.set(`${params.shelf}/${file.name}`, file);
        return json([...files.keys()].map((path) => `${origin}/files/${path}`));
      },
      "GET /files/*path": {
        withoutKey: async ({ params }) => bytes(await files.get(params.path!)!.bytes(), "image/png"),
      },
    };
  },
};

test("a feature's routes take parameters and multipart behind the key, and serve bytes without it", async () => {
  const gateway = await startStandInGateway({ features: [shelf] });
  onTestFinished(gateway.close);
  const body = new FormData();
  // The byte 0xff is not valid UTF-8, so a detour through text would change the bytes and the
  // length of 2.
  for (const name of ["a.png", "b.png"]) body.append("image[]", new File([new Uint8Array([0xff, 0])], name));
  const upload = (key: string, path = "架") =>
    fetch(`${gateway.origin}/v1/shelves/${path}`, {
      method: "POST",
      body,
      headers: { authorization: `Bearer ${key}` },
    });

  expect((await upload("another")).status).toBe(401);
  // A parameter covers one path segment, so the extra slash leaves no matching route.
  expect((await upload(practiceKey, "a/b")).status).toBe(404);
  const addresses = await (await upload(practiceKey)).json();
  expect(addresses).toEqual([`${gateway.origin}/files/架/a.png`, `${gateway.origin}/files/架/b.png`]);
  // Sent without an authorization header on purpose.
  const file = await fetch(addresses[1]);
  expect([file.headers.get("content-length"), ...(await file.bytes())]).toEqual(["2", 0xff, 0]);
});
