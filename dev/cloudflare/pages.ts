// Pages projects and their direct upload: files are sent by hash, and a deployment's manifest gives them their paths.
import { randomUUID } from "node:crypto";
import { type Files, type Handler, jsonOf, type Routes, refusal, success } from "./answers.ts";

const projects = "/client/v4/accounts/[^/]+/pages/projects";

/**
 * Projects and uploaded files live as long as these routes, while deployments go into the caller's
 * `sites` by host name. A client first gets the upload token, then sends its files, and last posts
 * the deployment that names them.
 */
export function pagesRoutes(sites: Map<string, Files>, accessTokens: Set<string>): Routes {
  const known = new Map<string, object>();
  const assets: Files = new Map();
  const stage = { name: "deploy", status: "success" };
  // The expiry lies a million seconds ahead, about eleven and a half days, so a client that reads
  // it finds time left.
  const claims = Buffer.from(JSON.stringify({ exp: Date.now() / 1000 + 1e6 })).toString("base64");
  const jwt = `upload.${claims}.${randomUUID()}`;

  // Lets a handler run only for a project that exists. The name is the first group of the pattern,
  // since the account part captures nothing.
  const ofProject =
    (handler: Handler): Handler =>
    (request, body, name = "") =>
      known.has(name) ? handler(request, body, name) : refusal(404, 8000007, "Project not found.");

  return {
    [`GET ${projects}`]: () => success([...known.values()]),
    [`POST ${projects}`](_, body) {
      const { name, production_branch } = jsonOf(body);
      // One character, or two at the ends with up to 56 between them, which gives 1 to 58 with no
      // dash at either end.
      if (!/^[a-z0-9](?:[a-z0-9-]{0,56}[a-z0-9])?$/.test(name)) {
        return refusal(
          400,
          8000003,
          "Invalid project name. Project names can be 1-58 lowercase characters with dashes.",
        );
      }
      if (known.has(name)) return refusal(409, 8000002, "A project with this name already exists.");
      const deployment_configs = { production: {}, preview: {} };
      known.set(name, {
        id: randomUUID(),
        name,
        subdomain: `${name}.pages.dev`,
        production_branch,
        deployment_configs,
      });
      return success(known.get(name));
    },
    [`GET ${projects}/([^/]+)`]: ofProject((_, _body, name = "") => success(known.get(name))),
    [`DELETE ${projects}/([^/]+)`]: ofProject((_, _body, name = "") => {
      known.delete(name);
      // The dots in front keep other projects out: for "shop", both shop.pages.dev and
      // 1a2b3c4d.shop.pages.dev go, but myshop.pages.dev stays.
      for (const host of [...sites.keys()]) if (`.${host}`.endsWith(`.${name}.pages.dev`)) sites.delete(host);
      return success(null);
    }),
    [`GET ${projects}/([^/]+)/upload-token`]: ofProject(() => {
      // The API accepts the token only once it was asked for. Asking again gives the same one.
      accessTokens.add(jwt);
      return success({ jwt });
    }),
    "POST /client/v4/pages/assets/check-missing": (_, body) =>
      success(jsonOf(body).hashes.filter((hash: string) => !assets.has(hash))),
    "POST /client/v4/pages/assets/upload"(_, body) {
      for (const { key, value, metadata } of jsonOf(body)) {
        assets.set(key, { type: metadata.contentType, bytes: Buffer.from(value, "base64") });
      }
      return success(null);
    },
    "POST /client/v4/pages/assets/upsert-hashes": () => success(true),
    [`POST ${projects}/([^/]+)/deployments`]: ofProject(async ({ headers }, body, name) => {
      // The request's headers carry the multipart boundary, without which the raw bytes couldn't
      // be parsed as a form.
      const form = await new Response(new Uint8Array(body), { headers }).formData();
      const files: Files = new Map();
      // A missing file is refused before `sites` is touched, so a failed deployment leaves the
      // published site as it was.
      for (const [path, hash] of Object.entries(JSON.parse(String(form.get("manifest"))))) {
        const asset = assets.get(String(hash));
        if (!asset) return refusal(400, 8000096, `The manifest names a file that was not uploaded: ${path}`);
        files.set(path, asset);
      }
      // A worker and the settings have no address.
      for (const [name, part] of form) {
        // These names have no leading slash, unlike the path of a request, so no address matches
        // them. Text fields such as the branch are skipped.
        if (part instanceof File) files.set(name, { type: part.type, bytes: Buffer.from(await part.bytes()) });
      }
      const id = randomUUID();
      const host = `${id.slice(0, 8)}.${name}.pages.dev`;
      const isProduction = (form.get("branch") ?? "main") === "main";
      sites.set(host, files);
      // A deployment from branch "draft" gets only its own host. One from main, or without a
      // branch, also replaces the project's main site.
      if (isProduction) sites.set(`${name}.pages.dev`, files);
      const environment = isProduction ? "production" : "preview";
      return success({ id, url: `https://${host}`, project_name: name, environment, latest_stage: stage });
    }),
    [`GET ${projects}/([^/]+)/deployments/[^/]+`]: ofProject(() => success({ latest_stage: stage })),
  };
}
