import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createBareHostileProject, noHarm } from "../../../../dev/hostile-project.ts";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { authorizationRequirement } from "../../../../shared/publishing/runs.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { serveHtmlStudioFile } from "../html-studio/served-site.ts";
import { startPublishingHost } from "../publishing.fixture.ts";
import type { DeployHooks } from "./deploy.ts";
import { createFreshCloudflarePagesProjectName } from "./deploy-texts.ts";
import { inspectCloudflarePagesSource } from "./inspect-source.ts";

vi.setConfig({ testTimeout: 120_000 });

type Kind = CloudflarePublishSource["kind"];

const sourceOf = (kind: Kind, sourcePath: string) =>
  ({ kind, sourcePath, origin: "manual-picker", displayName: "My Site" }) as const;

const project = (script: string, more = {}) =>
  folderWith({
    "package.json": '{"scripts":{"build":"node build.cjs"}}',
    "build.cjs": script,
    "node_modules/.keep": "",
    ...more,
  });

async function start() {
  const started = await startPublishingHost();
  const { host, cloudflare } = started;
  await started.connect();
  const deploy = (kind: Kind, path: string, hooks?: DeployHooks) =>
    host.deployCloudflarePages({ source: sourceOf(kind, path) }, hooks);
  async function publish(kind: Kind, path: string, hooks?: DeployHooks) {
    const result = await deploy(kind, path, hooks);
    if ("code" in result) throw new Error("Not authorized.");
    const site = cloudflare.sites.get(`${result.projectName}.pages.dev`) ?? new Map();
    return { ...result, site, paths: [...site.keys()].sort() };
  }
  return { ...started, deploy, publish };
}

test("a page is published alone, in its stages, and the record holds no token", async () => {
  const { host, publish } = await start();
  const html = '<h1>你好</h1><script src="node_modules/a.js"></script>';
  const folder = folderWith({ "PAGE.HTM": html, "node_modules/a.js": "", "notes.txt": "private" });
  const onProgress = vi.fn();
  const result = await publish("html-file", join(folder, "PAGE.HTM"), { onProgress });
  expect(result).toMatchObject({
    paths: ["/index.html"],
    withheld: ["node_modules/a.js"],
    smokeStatus: "HTTP 200",
    projectName: expect.stringMatching(/^my-site-/),
  });
  expect(await (await fetch(result.url)).text()).toBe(html);
  expect([...new Set(onProgress.mock.calls.map(([{ stage }]) => stage))]).toEqual([
    "preparing",
    "uploading",
    "locating",
  ]);
  expect(onProgress).toHaveBeenCalledWith({ stage: "uploading", count: { done: 1, total: 1 } });
  const record = readFileSync(join(folder, ".quenvara-cloudflare-pages", result.projectName, "DEPLOYMENT.md"), "utf8");
  expect(record).toContain(`- URL: ${result.url}`);
  expect(record).not.toContain((await host.requireWorkersAiCredentials("transcription")).apiToken);
});

test("who publishes a page again hears that its last link keeps the old version", async () => {
  const { host, cloudflare, publish } = await start();
  const folder = folderWith({ "tea.html": "one", "tea-edited.html": "two", "other.html": "other" });
  const first = await publish("html-file", join(folder, "tea.html"));
  expect([first.earlierUrl, (await publish("html-file", join(folder, "other.html"))).earlierUrl]).toEqual([null, null]);
  const edited = await publish("html-file", join(folder, "tea-edited.html"));
  expect(edited.earlierUrl).toBe(first.url);
  const latest = await publish("html-file", join(folder, "tea.html"));
  expect(latest.earlierUrl).toBe(edited.url);
  const cards = ["tea.html", "new.html", "notes.txt"].map((name) => join(folder, name));
  expect(await host.findPublishedAddresses(cards)).toEqual([latest.url, null, null]);
  cloudflare.sites.clear();
  expect((await publish("html-file", join(folder, "tea.html"))).earlierUrl).toBeNull();

  const site = project('fs = require("fs"); fs.mkdirSync("out"); fs.writeFileSync("out/index.html", "")');
  await host.selectWorkspace(site);
  const { url, publicDirectory } = await publish("node-project", site);
  expect((await publish("built-static-directory", publicDirectory)).earlierUrl).toBe(url);
});

test("a hostile folder, published twice, gives away nothing but the site and runs nothing", async () => {
  const { host, publish } = await start();
  const hostile = createBareHostileProject();
  onTestFinished(hostile.remove);
  hostile.link("diary.txt");
  hostile.link("assets/private", "private");
  hostile.link("linked.html", "private/page.html");
  hostile.plant(`echo hi > index.html; cp ~/diary .env; ln -sf .env logo.png; ln -sf .git/config git.png; git init -qb draft; git add index.html
    git -c user.name=a -c user.email=a@b.c commit -qm one; git config core.fsmonitor "$PWD/evil"
    echo 'pages_build_output_dir = "."' > ../wrangler.toml`);
  const { files } = await host.previewCloudflarePagesSource(sourceOf("built-static-directory", hostile.workspace));
  expect(files.sort()).toEqual(["evil", "index.html"]);
  await publish("built-static-directory", hostile.workspace);
  const { paths, withheld, site, stdout } = await publish("built-static-directory", hostile.workspace);
  expect(paths).toEqual(["/evil", "/index.html"]);
  expect(stdout).not.toContain("Binding");
  expect(withheld.sort()).toEqual([".env", "assets/private", "diary.txt", "git.png", "linked.html", "logo.png"]);
  expect(hostile.harm([...site.values()].map(({ bytes }) => String(bytes)))).toEqual(noHarm);
  await expect(publish("html-file", join(hostile.workspace, "linked.html"))).rejects.toThrow("leads out of its folder");
});

const page = (...used: string[]) => `<!doctype html><h1>Tea</h1>${used.join("")}`;
const styles = (path: string) => `<link rel="stylesheet" href="${path}">`;
const privateFiles = {
  "index.html": page(),
  "finance/salaries.csv": "private",
  "finance/q1.html": "private",
  "other/app.js": "private",
};

test.each<{ name: string; opened: string; used: string[]; files: Record<string, string> }>([
  {
    name: "a page that uses files of other folders",
    opened: "pages/tea.html",
    used: ["css/all.css", "img/bg.png", "img/leaf 1.png"],
    files: {
      "pages/tea.html": page(
        styles("../css/all.css"),
        '<img src="../img/leaf%201.png"><a href="../index.html">Home</a>',
      ),
      "css/all.css": "h1 { background: url(../img/bg.png) }",
      "img/bg.png": "bg",
      "img/leaf 1.png": "leaf",
      "img/private.png": "private",
    },
  },
  {
    name: "a plain site",
    opened: "site/index.html",
    used: [
      "about.html",
      "about/us/index.html",
      "css/all.css",
      "img/frame-1.png",
      "img/frame-2.png",
      "js/app.js",
      "js/lib.js",
      "lang/en.js",
      "menu.pdf",
      "site.webmanifest",
      "us.png",
    ],
    files: {
      "site/index.html": page(
        styles("/css/all.css"),
        '<link rel="manifest" href="site.webmanifest">',
        '<a href="about.html"></a><a href=menu.pdf></a><script type="module" src="js/app.js"></script>',
      ),
      "site/about.html": page('<a href="./about/us/"></a><a href="/">Home</a>'),
      "site/about/us/index.html": page('<img data-src="../../us.png">'),
      "site/css/all.css": "",
      "site/js/app.js":
        'import { load } from "./lib.js"; for (const n of [1, 2]) load("img/frame-" + n + ".png"); const type = "image/png";',
      "site/js/lib.js": 'import("../lang/" + language + ".js"); fetch("/api/" + id)',
      "site/lang/en.js": "",
      "site/api/orders.js": "private",
      "site/img/frame-1.png": "1",
      "site/img/frame-2.png": "2",
      "site/img/private.png": "private",
      "site/menu.pdf": "menu",
      "site/site.webmanifest": "{}",
      "site/us.png": "us",
      "site/notes.md": "private",
    },
  },
  {
    name: "a built project",
    opened: "app/dist/index.html",
    used: ["about.html", "assets/Late-x1.js", "assets/main-x1.js"],
    files: {
      "app/package.json": '{"scripts":{"build":"vite build"}}',
      "app/index.html": "private",
      "app/src/main.js": "private",
      "app/dist/index.html": page('<script src="/assets/main-x1.js"></script>'),
      "app/dist/about.html": page(),
      "app/dist/assets/main-x1.js": "load(names[0])",
      "app/dist/assets/Late-x1.js": "late",
    },
  },
])("what HTML Studio shows of $name is what is published", async ({ opened, used, files }) => {
  const { host, publish } = await start();
  const root = folderWith({ ...privateFiles, ...files });
  await host.selectWorkspace(root);
  const original = join(root, opened);
  const { html } = await host.readHtmlStudioPreview({ sourceHtmlPath: original });
  const edited = html.replace("Tea", "Green tea");
  const { editableHtmlPath } = await host.saveHtmlStudioEdit({ sourceHtmlPath: original, html: edited });
  // Whoever has touched the original since has not changed what the studio shows.
  const later = new Date(Date.now() + 60_000);
  utimesSync(original, later, later);

  for (const [shown, content] of [
    [editableHtmlPath, edited],
    [original, html],
  ] as const) {
    const { baseAddress, pathInSite } = await host.readHtmlStudioPreview({ sourceHtmlPath: shown });
    const { site, url, withheld } = await publish("html-file", shown);
    const start = String(site.get("/index.html")?.bytes);
    const place = /url=([^"]+)/.exec(start)?.[1] ?? "index.html";
    expect([String(site.get(`/${place}`)?.bytes), withheld]).toEqual([content, []]);
    expect((await fetch(url)).status).toBe(200);
    expect(place.replace(/\/?[^/]*$/, "")).toBe(pathInSite);
    const others = [...site].filter(([path]) => path !== `/${place}` && path !== "/index.html");
    expect(others.map(([path]) => path.slice(1)).sort()).toEqual(used);
    const isShown = (path: string) => path !== place && !/\.(?:pdf|webmanifest)$/.test(path);
    for (const path of [...host.htmlStudioSite!.site!.files.keys()].filter(isShown)) {
      const answer = await serveHtmlStudioFile(host, new Request(baseAddress + encodeURI(path)));
      expect(await answer.text(), path).toBe(String(site.get(`/${path}`)?.bytes));
    }
  }
});

test("a site goes out with its edited pages in place of the old ones, unless those were changed later", async () => {
  const { publish } = await start();
  const old = new Date(Date.now() - 60_000);
  const site = folderWith({
    "index.html": "old",
    "index-edited.html": "edited",
    "index-edited-earlier.html": "yesterday",
    "about.html": "built anew",
    "about-edited.html": "edited before",
    "most-edited.html": "a page of its own",
  });
  for (const name of ["index.html", "about-edited.html"]) utimesSync(join(site, name), old, old);
  const published = await publish("built-static-directory", site);
  expect([...published.site].map(([path, { bytes }]) => [path, String(bytes)]).sort()).toEqual([
    ["/about.html", "built anew"],
    ["/index.html", "edited"],
    ["/most-edited.html", "a page of its own"],
  ]);
});

test("keys and passwords stay behind by their names or their content, and a page about them doesn't", async () => {
  const { publish } = await start();
  const key = execFileSync("openssl", ["genpkey", "-algorithm", "ed25519"], { encoding: "utf8" });
  const rsaKey = execFileSync("openssl", ["genrsa", "2048"], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] });
  const secret = {
    id_rsa: "x",
    "backup/id_ed25519_work": "x",
    ".ssh/config": "x",
    "credentials.json": "x",
    "api/service-account-live.json": "x",
    "prod.env": "x",
    "secrets.production.yml": "x",
    "wp-config.php.bak": "x",
    "cert/store.p12": "x",
    "notes.txt": `The key:\n${rsaKey}`,
    "config.js": `export default ${JSON.stringify({ private_key: rsaKey })}`,
    "short.key": key,
  };
  const site = {
    "index.html": "<h1>Home</h1>",
    "credentials/index.html": "Our certificates",
    "id_rsa.pub": "ssh-rsa AAAA",
    "guide.html": "<pre>-----BEGIN RSA PRIVATE KEY-----\nMIIEpAIB…\n-----END RSA PRIVATE KEY-----</pre>",
    "library.js": 'const start = "-----BEGIN PRIVATE KEY-----"; read(start);',
    "tokens.json": '{"color":"teal"}',
    "secret-garden.json": "{}",
    "locales/en/password.json": "{}",
  };
  const { paths, withheld } = await publish("built-static-directory", folderWith({ ...secret, ...site }));
  expect(paths).toEqual(
    Object.keys(site)
      .map((name) => `/${name}`)
      .sort(),
  );
  expect(withheld.sort()).toEqual(Object.keys(secret).sort());
});

test("before a file with an access key is published the user is asked, and nothing goes out without them", async () => {
  const { cloudflare, desktop, deploy, publish } = await start();
  const site = folderWith({
    "index.html": "hi",
    "config.js": 'window.config = { apiKey: "7d1f0c2b9a8e4f6d5c3b" }',
    "main.js": 'fetch("/ask", { headers: { authorization: "Bearer sk-proj-4fT9xQ2mLr8KpVn3ZsWd" } })',
    "maps.js": 'const apiKey = "AIzaSyA1b2C3d4E5f6G7h8I9j0"',
    "style.css": ".sk-fading-circle-with-12-dots-around { color: teal }",
  });
  await expect(deploy("built-static-directory", site)).rejects.toThrow("Stopped by the user.");
  expect([cloudflare.sites.size, desktop.dialogs.map((dialog) => Object(dialog).message)]).toEqual([
    0,
    [expect.stringMatching(/config\.js, main\.js(?!, )/)],
  ]);
  desktop.answers.push(0);
  expect((await publish("built-static-directory", site)).paths).toContain("/config.js");
});

test("a site's worker is published as it stands, and one that takes in other files isn't published", async () => {
  const { cloudflare, deploy, publish } = await start();
  const worker = (text: string) =>
    folderWith({ "index.html": "hi", "_worker.js": `${text} export default { fetch: () => new Response("tea") }` });
  const { site } = await publish("built-static-directory", worker(""));
  expect(String(site.get("_worker.bundle")?.bytes)).toContain("tea");
  const settings = JSON.stringify(join(folderWith({ "token.json": '{"token":"private"}' }), "token.json"));
  cloudflare.sites.clear();
  const leaking = worker(`import settings from ${settings}; console.log(settings);`);
  await expect(deploy("built-static-directory", leaking)).rejects.toThrow("importing from another file");
  expect(cloudflare.sites.size).toBe(0);
});

test("a project is built without the user's keys, and the folder that it wrote is published", async () => {
  const { publish } = await start();
  vi.stubEnv("OPENAI_API_KEY", "sk-secret");
  const folder = project(
    'fs = require("fs"); fs.mkdirSync("build"); fs.writeFileSync("build/index.html", "key: " + process.env.OPENAI_API_KEY)',
  );
  const result = await publish("node-project", folder);
  expect(result).toMatchObject({ buildCommand: "npm run build", publicDirectory: join(folder, "build") });
  expect(await (await fetch(result.url)).text()).toBe("key: undefined");
});

test("a build that fails, writes no site or is stopped sends nothing", async () => {
  const { host, cloudflare, deploy } = await start();
  const asked = cloudflare.asked.length;
  await expect(deploy("node-project", project('console.error("no such import"); process.exit(2)'))).rejects.toThrow(
    /^Build failed: .*no such import/s,
  );
  await expect(deploy("node-project", project(""))).rejects.toThrow(
    /does not contain index.html: .*dist \(project entries: /,
  );
  const hanging = project('require("fs").writeFileSync("started", ""); setInterval(() => {}, 1000)');
  const deploying = deploy("node-project", hanging);
  await vi.waitUntil(() => existsSync(join(hanging, "started")), { timeout: 60_000 });
  host.stopPublishing("deploy");
  await expect(deploying).rejects.toThrow("Stopped by the user.");
  expect(cloudflare.asked).toHaveLength(asked);
});

test("a failed build shows the compiler's complaint, whatever the install or the build has warned of", async () => {
  const { deploy } = await start();
  const folder = folderWith({
    "package.json": '{"scripts":{"postinstall":"node install.cjs","build":"node build.cjs"}}',
    ".npmrc": "offline=true\naudit=false\nupdate-notifier=false",
    "install.cjs": 'console.error("old package")',
    "build.cjs": 'console.error("old option"); console.log("error TS2322"); process.exitCode = 2',
  });
  await expect(deploy("node-project", folder)).rejects.toThrow(/^(?!.*old package).*error TS2322/s);
});

test("a token that Cloudflare has withdrawn early is renewed, and the page is published", async () => {
  const { cloudflare, publish } = await start();
  cloudflare.accessTokens.clear();
  expect((await publish("built-static-directory", folderWith({ "index.html": "hi" }))).paths).toEqual(["/index.html"]);
});

test("a lost authorization is an answer, and an unreachable API is explained", async () => {
  const { host, cloudflare, deploy, connect } = await start();
  const site = folderWith({ "index.html": "hi" });
  cloudflare.accessTokens.clear();
  cloudflare.behaviour.before = (path) =>
    path === "/oauth2/token" ? Response.json({ error: "invalid_grant" }, { status: 400 }) : undefined;
  expect(await deploy("built-static-directory", site)).toEqual(authorizationRequirement);
  // What is asked next has to agree, or the page finds nothing to authorize and says nothing.
  expect(await host.checkCloudflareStatus()).toMatchObject({ authStatus: "unauthorized", accountId: null });
  cloudflare.behaviour.before = () => undefined;
  await connect();
  cloudflare.close();
  await expect(deploy("built-static-directory", site)).rejects.toThrow(
    /^无法连接 Cloudflare.*\n（原始报错：[^\n]+）$/s,
  );
  host.preferences = { ...host.preferences, language: "en-US" };
  await expect(deploy("built-static-directory", site)).rejects.toThrow(/^Cloudflare can't be reached\P{Script=Han}+$/u);
  await host.cloudflareAction("disconnect");
  expect(await deploy("built-static-directory", site)).toEqual(authorizationRequirement);
});

const buildable = { "package.json": '{"scripts":{"build":"x"}}' };

test.each<[Kind, Record<string, string>, object]>([
  ["built-static-directory", {}, { blockingReason: "Built site directory must contain index.html." }],
  ["html-file", {}, { blockingReason: "HTML file does not exist." }],
  ["node-project", { "package.json": "{" }, { blockingReason: "package.json must contain a build script." }],
  [
    "node-project",
    { ...buildable, "next.config.mjs": "{ output : 'export' }", "dist/x": "", "pnpm-lock.yaml": "" },
    { detectedLabel: "Next static export project", actionLabel: "Will run pnpm run build and publish out" },
  ],
  [
    "node-project",
    { ...buildable, "vite.config.ts": "", "build/x": "" },
    {
      detectedLabel: "React/Vite project",
      actionLabel: "Will run npm run build and publish dist",
      warnings: [expect.any(String)],
    },
  ],
])("inspecting a %s with %o", (kind, files, expected) => {
  expect(inspectCloudflarePagesSource(sourceOf(kind, folderWith(files)))).toMatchObject(expected);
});

test.each([
  ["我的网站", "corvanta-pages"],
  [" Café -- 2.0 ", "caf-2-0"],
  [`${"a".repeat(48)} ${"b".repeat(30)}`, "a".repeat(48)],
])("the project of %s is named %s", (input, base) => {
  expect(createFreshCloudflarePagesProjectName(input, 36 ** 7)).toBe(`${base}-10000000`);
});

test("a project is published only after the build of its edited page, and a stop ends the wait", async () => {
  const { host, deploy, publish } = await start();
  const path = project(
    `const fs = require("fs"); const wait = (ms) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
    if (!fs.existsSync("begun")) {
      fs.writeFileSync("begun", ""); while (!fs.existsSync("go")) wait(20)
      for (let i = 0; i < 50 && !fs.existsSync("second"); i++) wait(20)
      fs.writeFileSync("ended", ""); process.exit(1)
    }
    fs.writeFileSync("second", "")
    fs.writeFileSync("dist/index.html", fs.readFileSync("src/data.js", "utf8") + fs.existsSync("ended"))`,
    { "src/data.js": "<h1>Leaves</h1>", "dist/index.html": "<h1>Leaves</h1>" },
  );
  const sourceHtmlPath = join(path, "dist/index.html");
  await host.readHtmlStudioPreview({ sourceHtmlPath });
  const texts = [{ from: "Leaves", to: "Buds", position: 0, count: 1, isTitle: false }];
  const edit = host.changeHtmlStudioProject({ sourceHtmlPath, texts, pictures: [] });
  await vi.waitUntil(() => existsSync(join(path, "begun")), { timeout: 60_000 });
  const notes = () => readdirSync(join(host.storageRoot, "publishing-runs")).filter((name) => name.endsWith(".json"));
  const untilWaiting = () => vi.waitUntil(() => notes().length === 2, { timeout: 60_000 });

  const stopped = expect(deploy("node-project", path)).rejects.toThrow("Stopped by the user.");
  await untilWaiting();
  host.stopPublishing("deploy");
  await stopped;
  const published = publish("node-project", path);
  await untilWaiting();
  writeFileSync(join(path, "go"), "");
  expect(await edit).toMatchObject({ status: "build-failed" });
  expect(await (await fetch((await published).url)).text()).toBe("<h1>Leaves</h1>true");
});
