// The commands of wrangler that publishing uses. They call the stand-in API as the pinned wrangler does, and print what
// it prints. It starts in a tenth of the time, and needs no installation.
import { execSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { parseArgs } from "node:util";
import type { Rolldown } from "vite";
import { mimeTypeForPath } from "../../host/features/publishing/r2/object-key.ts";

/**
 * Only printed. No command here listens at the callback address; `login` ends when the login file
 * appears.
 */
const loginAddress =
  "https://dash.cloudflare.com/oauth2/auth?response_type=code&client_id=practice&redirect_uri=http%3A%2F%2Flocalhost%3A8976%2Foauth%2Fcallback&scope=account%3Aread&state=-QkF~Cib&code_challenge=4BJk0uG2&code_challenge_method=S256";

const text = { type: "string" } as const;
const flag = { type: "boolean" } as const;
/**
 * parseArgs is strict unless told otherwise, so an option missing here makes `main` reject before
 * it prints anything.
 */
const options = {
  "production-branch": text,
  "project-name": text,
  file: text,
  ct: text,
  browser: text,
  remote: flag,
  force: flag,
  "no-bundle": flag,
  yes: { ...flag, short: "y" },
};

/** Pages reads them itself, and serves none of them. */
const settingFiles = ["_headers", "_redirects", "_routes.json"];

/**
 * Runs the one command that the arguments name. The environment wins over what is passed in: its
 * token over the login file, its base address over `apiBase`. A command that throws is reported
 * like an error of wrangler, with exit code 1.
 */
export async function main({ apiBase, loginFile, version }: { apiBase: string; loginFile: string; version: string }) {
  const { env } = process;
  const { values, positionals } = parseArgs({ options, allowPositionals: true });
  // Read once at the start, so a login made by this process counts only for the next one.
  const token = env.CLOUDFLARE_API_TOKEN ?? (existsSync(loginFile) ? readFileSync(loginFile, "utf8") : "");
  const print = console.log;

  async function api(method: string, path: string, body?: object, headers: object = {}) {
    // Forms and bytes go to fetch as they are, which lets it set a form's multipart boundary
    // itself. Other bodies become JSON.
    const isJson = body && !(body instanceof FormData || body instanceof Uint8Array);
    const response = await fetch(`${env.CLOUDFLARE_API_BASE_URL ?? apiBase}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, ...headers },
      body: isJson ? JSON.stringify(body) : ((body as FormData) ?? null),
    });
    // Returns only the result out of the API's envelope. A refusal becomes an error that names the
    // path and the first message, which `main` prints.
    const { success, result, errors } = JSON.parse(await response.text());
    if (success) return result;
    throw new Error(
      `A request to the Cloudflare API (${path}) failed.\x1b[0m\n\n  ${errors[0].message} [code: ${errors[0].code}]`,
    );
  }
  async function ofAccount(method: string, path: string, body?: object, headers?: object) {
    // Without an account in the environment, the first one that the token can see is used, at the
    // cost of one more request per call.
    const accountId = env.CLOUDFLARE_ACCOUNT_ID ?? (await api("GET", "/accounts"))[0].id;
    return api(method, `/accounts/${accountId}${path}`, body, headers);
  }

  const commands: Record<string, (argument: string) => Promise<void>> = {
    async whoami() {
      print("Getting User settings...");
      // Having no token isn't a failure here, so the exit code stays 0 and a caller has to read
      // the text.
      if (!token) return print("You are not authenticated. Please run `wrangler login`.");
      await api("GET", "/user/tokens/verify");
      print(
        `👋 You are logged in with an User API Token, associated with the email ${(await api("GET", "/user")).email}.`,
      );
      print("│ Account Name         │ Account ID                       │");
      for (const { name, id } of await api("GET", "/accounts")) print(`│ ${name} │ ${id} │`);
    },
    async login() {
      print(`Attempting to login via OAuth...\nVisit this link to authenticate: ${loginAddress}`);
      // Waits without a limit, looking every 50 milliseconds, until something else creates the
      // file.
      while (!existsSync(loginFile)) await wait(50);
      print("Successfully logged in.");
    },
    async "pages project create"(name) {
      await ofAccount("POST", "/pages/projects", { name, production_branch: values["production-branch"] });
      print(
        `✨ Successfully created the '${name}' project. It will be available at https://${name}.pages.dev/ once you create your first deployment.`,
      );
    },
    async "pages project delete"(name) {
      // Checked before the request, so nothing is deleted unless --yes or -y was given.
      if (!values.yes) throw new Error("This command can't ask without a terminal.");
      await ofAccount("DELETE", `/pages/projects/${name}`);
      print(`Deleting ${name}\nSuccessfully deleted ${name}`);
    },
    async "pages deploy"(folder) {
      const project = `/pages/projects/${values["project-name"]}`;
      const form = new FormData();
      // Taken from the working folder, not from the one being deployed. Outside a repository the
      // field is left out.
      const branch = gitBranch();
      if (branch) form.set("branch", branch);
      // Sent as parts of the form, since `filesIn` keeps them out of the manifest.
      for (const name of settingFiles) {
        if (existsSync(join(folder, name))) form.set(name, new File([readFileSync(join(folder, name))], name));
      }
      // Climbs from the working folder. At the root, dirname returns the same path, which ends the
      // loop.
      for (let above = process.cwd(); above !== dirname(above); above = dirname(above)) {
        if (existsSync(join(above, "wrangler.toml"))) print(`Binding what ${above}/wrangler.toml names`);
      }
      // This token takes the place of the account's in the upload requests below, because headers
      // given to `api` override its own.
      const { jwt } = await ofAccount("GET", `${project}/upload-token`);
      const paths = filesIn(folder, "");
      const manifest: Record<string, string> = {};
      // Files go one at a time, and the count shows those already done: three files print 0/3, 1/3
      // and 2/3, and the line after the loop prints 3/3.
      for (const [done, path] of paths.entries()) {
        print(`Uploading... (${done}/${paths.length})`);
        const value = readFileSync(folder + path, "base64");
        // The path is part of the hash, so equal bytes at two paths get two keys, and each can
        // carry the content type that its own path calls for.
        manifest[path] = createHash("md5")
          .update(path + value)
          .digest("hex");
        const asset = { key: manifest[path], value, metadata: { contentType: mimeTypeForPath(path) } };
        await api("POST", "/pages/assets/upload", [asset], { authorization: `Bearer ${jwt}` });
      }
      print(
        `Uploading... (${paths.length}/${paths.length})\n✨ Success! Uploaded ${paths.length} files (0.11 sec)\n\n🌎 Deploying...`,
      );
      form.set("manifest", JSON.stringify(manifest));
      const worker = join(folder, "_worker.js");
      // A missing _worker.js gives undefined instead of an error, and a folder of that name is
      // passed over.
      if (statSync(worker, { throwIfNoEntry: false })?.isFile()) {
        form.set("_worker.bundle", new File([await readWorker(worker, !values["no-bundle"])], "_worker.bundle"));
      }
      print(
        `✨ Deployment complete! Take a peek over at ${(await ofAccount("POST", `${project}/deployments`, form)).url}`,
      );
    },
    async "r2 bucket list"() {
      print("Listing buckets...");
      for (const { name, creation_date } of (await ofAccount("GET", "/r2/buckets")).buckets) {
        print(`name:           ${name}\ncreation_date:  ${creation_date}\n`);
      }
    },
    async "r2 bucket create"(name) {
      print(`Creating bucket '${name}'...`);
      await ofAccount("POST", "/r2/buckets", { name });
      print(`✅ Created bucket '${name}' with default storage class of Standard.`);
    },
    async "r2 bucket dev-url enable"(name) {
      const { domain } = await ofAccount("PUT", `/r2/buckets/${name}/domains/managed`, { enabled: true });
      print(`Enabling public access for bucket '${name}'...\n✨ Public access enabled at 'https://${domain}'.`);
    },
    async "r2 bucket dev-url get"(name) {
      const { domain, enabled } = await ofAccount("GET", `/r2/buckets/${name}/domains/managed`);
      print(
        enabled ? `Public access is enabled at 'https://${domain}'.` : "Public access via the r2.dev URL is disabled.",
      );
    },
    // Only the first slash parts the bucket from the key: photos/a/b.png becomes
    // /r2/buckets/photos/objects/a/b.png.
    async "r2 object put"(target) {
      // The key goes into the address unescaped.
      const path = `/r2/buckets/${target.replace("/", "/objects/")}`;
      // Without --remote the file isn't even read, yet the same line is printed.
      if (values.remote) await ofAccount("PUT", path, readFileSync(values.file ?? ""), { "content-type": values.ct });
      print("Upload complete.");
    },
  };

  print(`\n ⛅️ wrangler ${version}\n────────────────────`);
  try {
    // The full words are tried first, then all but the last: "r2 bucket list" is a command itself,
    // while "r2 bucket create photos" is found without "photos", which becomes the argument.
    const command = commands[positionals.join(" ")] ?? commands[positionals.slice(0, -1).join(" ")];
    if (!command) throw new Error(`Unknown arguments: ${positionals.join(", ")}`);
    await command(positionals.at(-1) ?? "");
  } catch (error) {
    console.error(`\x1b[31m✘ \x1b[41;31m[\x1b[41;97mERROR\x1b[41;31m]\x1b[0m \x1b[1m${(error as Error).message}\n`);
    // Setting the code instead of exiting at once lets pending output be written.
    process.exitCode = 1;
  }
}

/** The worker's script with all that it imports, from wherever on the disk. Unbundled, it may import nothing. */
async function readWorker(path: string, isBundled: boolean): Promise<string> {
  // Loaded only when there is a worker, so other commands start without waiting for it.
  const { build } = await import("vite");
  const built = await build({ configFile: false, logLevel: "silent", build: { write: false, ssr: path } });
  const [script] = (built as Rolldown.RolldownOutput).output;
  if (isBundled) return script.code;
  // One module means that nothing else was bundled in, so the source can go out exactly as
  // written.
  if (script.moduleIds.length === 1) return readFileSync(path, "utf8");
  throw new Error("_worker.js is not being bundled by Wrangler but it is importing from another file.");
}

/** Follows links, and skips only a few names. */
function filesIn(root: string, folder: string): string[] {
  const skipped = ["node_modules", ".git", ".DS_Store", ".wrangler"];
  // These count only at the top: /functions is left out, but /docs/functions is published.
  if (folder === "") skipped.push("_worker.js", "functions", ...settingFiles);
  // Paths start with a slash and are relative to the root, such as /img/a.png, which is the form
  // the manifest needs.
  return readdirSync(join(root, folder))
    .filter((name) => !skipped.includes(name))
    .map((name) => `${folder}/${name}`)
    .flatMap((path) => (statSync(root + path).isDirectory() ? filesIn(root, path) : path));
}

/**
 * Null when git is missing or the working folder is in no repository.
 */
function gitBranch(): string | null {
  try {
    execSync("git status --porcelain", { stdio: "ignore" });
    return execSync("git rev-parse --abbrev-ref HEAD", { stdio: "pipe" }).toString().trim();
  } catch {
    return null;
  }
}
