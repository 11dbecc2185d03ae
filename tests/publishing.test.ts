/*
 * Drives the Cloudflare panel from authorization through publishing to uploads and the knowledge
 * base, and fetches what was published to see what a visitor gets. The tests depend on their
 * order: the first connects the account and leaves hello.html in the folder, which the third looks
 * for again. The last quits the application, because it searches the output and the stored files
 * for tokens. A replacement for the system browser hands over the addresses that the application
 * opens.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsentPage } from "../dev/cloudflare/oauth.ts";
import { practiceApiToken } from "../dev/cloudflare/stand-in-cloudflare.ts";
import { folderWith } from "../host/test-folder.fixture.ts";
import {
  beginWalk,
  openFolder,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";
import { replaceSystemBrowser } from "./system-browser.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;
let folder: string;
let browser: ReturnType<typeof replaceSystemBrowser>;

beforeAll(async () => {
  walk = await beginWalk();
  folder = join(walk.dataFolder, "网站");
  // Made before the start, because its PATH has to be in the environment that the application is
  // given.
  browser = replaceSystemBrowser(walk.dataFolder);
  application = await walk.start({ CORVANTA_PRACTICE: "1", PATH: browser.PATH });
  page = application.page;
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, folder);
});
afterAll(() => walk.end());

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Looks inside the panel alone, and waits up to 90 seconds, since builds and uploads run behind
 * some of these messages.
 */
const says = (text: string | RegExp) => page.locator(".cloudflare-body").getByText(text).waitFor({ timeout: 90_000 });

/**
 * The host's dialog is drawn in an iframe, so its fields are reached through a frame locator. The
 * confirming button has another name for each kind of choice.
 */
async function chooseFolder(opener: string | RegExp, path: string, confirmation: string): Promise<void> {
  await button(opener).click();
  const dialog = page.frameLocator(".desktop-dialog iframe");
  await typeInto(page, dialog.getByLabel("位置"), path);
  await dialog.getByRole("button", { name: confirmation }).click();
}

/** Publishes the panel's source, and returns the page that its address opens. */
async function publish(): Promise<Response> {
  await button("发布到 Pages").click();
  await says("部署完成");
  // The link goes to the replaced browser, and the address it received is fetched. So the link
  // itself is tested along with the page behind it.
  await page.click("#cloudflare-deploy-result a");
  return fetch(await browser.openedAddress());
}

test("a page that the agent wrote is published after an authorization in the browser", async () => {
  // Two replies for one turn: the first asks for the file to be written, and the second closes the
  // turn once the tool has run.
  walk.gateway.scriptReplies(
    { toolCalls: [{ name: "write_file", input: { path: "hello.html", content: "<h1>你好</h1>" } }] },
    { text: "写好了。" },
  );
  await send(page, "写一个首页");
  // The write waits for this approval, and there is no file to publish before it.
  await button("允许一次").click();
  await page.click("[data-artifact-cloudflare]");
  await button("连接 Cloudflare").click();
  // Takes the place of the person who would agree on the consent page.
  await answerConsentPage(await browser.openedAddress(), "allow");
  await button("返回交付物").click();
  await says("hello.html · HTML 文件");
  expect(await (await publish()).text()).toContain("<h1>你好</h1>");
  await says("没有任何内容被公开");
});

test("a Vite project shows why its build fails, can be stopped, and once mended is published", async () => {
  // Two obstacles are built in. The config awaits a promise that never settles, with a timer that
  // keeps the process alive, so the first build hangs until it is stopped. Behind it, main.js
  // imports a file that doesn't exist yet.
  const project = folderWith(
    {
      "package.json": '{"type":"module","scripts":{"build":"vite build"}}',
      "vite.config.js": "await new Promise(() => setInterval(() => {}, 1000));",
      "index.html": '<script type="module" src="/main.js"></script>',
      "main.js": 'import "./missing.js"; document.title = "built by vite";',
    },
    join(folder, "app"),
  );
  // The build finds Vite through this link, so nothing has to be installed for the project.
  symlinkSync(resolve("node_modules"), join(project, "node_modules"));
  await chooseFolder(/^选择 Node 项目/, project, "选择项目");
  await says("app · Node 项目");
  await button("发布到 Pages").click();
  // Stopping makes sense once this step is active, when the hanging build is under way.
  await page.locator("#cloudflare-deploy-progress [data-state=active]", { hasText: "准备内容" }).waitFor();
  await page.locator("#cloudflare-deploy-progress").getByRole("button", { name: "停止" }).click();
  await says("已停止。");

  // Without the config Vite falls back to its defaults, and the build gets as far as the missing
  // import.
  rmSync(join(project, "vite.config.js"));
  await button("发布到 Pages").click();
  // [\s\S] also matches line breaks, which a dot would not, as the build's message may run over
  // several lines.
  await says(/部署失败：Build failed: [\s\S]*missing\.js/);

  // An empty module is enough, because main.js imports it without taking anything from it.
  writeFileSync(join(project, "missing.js"), "");
  const site = await publish();
  // The build decides the script's name, so it is read from the published page and resolved
  // against the page's address.
  const script = /src="([^"]+)"/.exec(await site.text())?.[1] ?? "";
  expect(await (await fetch(new URL(script, site.url))).text()).toContain("built by vite");
});

test("the workspace itself is published without its records and secrets", async () => {
  // Takes away the project of the test before, which lies inside the folder that is now published
  // as a whole.
  rmSync(join(folder, "app"), { recursive: true });
  folderWith({ "index.html": "home", ".env": "KEY=1" }, folder);
  await chooseFolder(/^选择静态网站/, folder, "选择目录");
  await says("网站 · 静态网站");
  const { url } = await publish();
  await says(/1 项留在本机.*\.env/);
  // The record of the first test's publication, found by its name, which begins like hello.html.
  const [record] = readdirSync(join(folder, ".quenvara-cloudflare-pages")).filter((name) => name.startsWith("hello"));
  const paths = ["hello.html", ".env", `.quenvara-cloudflare-pages/${record}/DEPLOYMENT.md`];
  // hello.html answers 200, while .env and the record answer 404. The paths are simply appended,
  // so the address has to end with a slash.
  expect(await Promise.all(paths.map(async (path) => (await fetch(url + path)).status))).toEqual([200, 404, 404]);
});

test("two files of one name both reach the bucket", async () => {
  // Both files are called a.txt. Stored under that name alone, one would overwrite the other.
  const pictures = folderWith({ "day/a.txt": "sun", "night/a.txt": "moon" }, join(walk.dataFolder, "pictures"));
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  await typeInto(page, "#cloudflare-r2-bucket-input", "assets");
  await says("请先选择要上传的文件或文件夹。");
  await chooseFolder("选择文件夹", pictures, "上传该文件夹");
  await button("上传到 R2").click();
  await says("上传完成：成功 2 / 失败 0");
  const links = await page
    .locator("#cloudflare-r2-results a")
    .evaluateAll((all: HTMLAnchorElement[]) => all.map(({ href }) => href));
  // Sorted, so the order of the links doesn't matter: "moon" comes before "sun".
  expect((await Promise.all(links.map(async (link) => (await fetch(link)).text()))).sort()).toEqual(["moon", "sun"]);
});

test("with a pasted token the knowledge base answers by meaning, and no token is shown or stored in the clear", async () => {
  await page.getByRole("tab", { name: "连接 Workers AI" }).click();
  await page.getByText("高级排障与旧版知识库配置").click();
  await typeInto(page, "#cloudflare-workers-token", practiceApiToken);
  await button("测试并保存").click();
  await says("Workers AI 可用，向量维度 256。");
  // The field is emptied after saving, so the page can't give the token away later.
  await expect.poll(() => page.inputValue("#cloudflare-workers-token")).toBe("");
  const { vaultPath } = await page.evaluate(() => corvantaApi.getLlmWikiSnapshot());
  folderWith({ "pets.md": "The kitten sleeps all day.", "rent.md": "仓库租金每月八千元。" }, vaultPath);
  // "sleepy kitty" has no whole word in common with "The kitten sleeps all day.", so comparing
  // words alone would miss pets.md.
  const { citations, retrieval } = await page.evaluate(() => corvantaApi.answerLlmWiki({ question: "sleepy kitty" }));
  expect([citations[0]?.articleId, retrieval?.mode]).toEqual(["pets", "hybrid"]);

  // Taken while the window still exists. The files are read after quitting, so whatever is written
  // on the way out is searched too.
  const shown = await page.content();
  await application.quit();
  // latin1 turns each byte into one character, so binary files can be searched like text.
  const stored = readdirSync(walk.dataFolder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), "latin1"));
  // Matches the pasted token, and also tokens of the authorization: access or refresh, then eight
  // hexadecimal digits between hyphens.
  const token = new RegExp(`${practiceApiToken}|(?:access|refresh)-[0-9a-f]{8}-`);
  expect([shown, application.output(), ...stored].filter((text) => token.test(text))).toHaveLength(0);
});
