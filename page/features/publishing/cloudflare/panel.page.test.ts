/*
 * Drives the panel in a browser against a stub of the host's API, checking both what a user sees
 * and what the host is sent. show mounts the panel with quiet default answers, and a test
 * overrides the requests it is about. Promises that a test resolves itself let it act while a
 * request is still pending. The texts looked for are the Chinese ones, so the panel has to be
 * drawn in that language.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createDefaultCloudflareConfig } from "../../../../shared/publishing/cloudflare.ts";
import {
  authorizationRequirement,
  type LastRuns,
  type PagesDeployResult,
  type TakeDownAnswer,
  type UnfinishedRun,
} from "../../../../shared/publishing/runs.ts";
import { uploadItemsOf } from "./bucket-upload.ts";
import { mount } from "./panel.ts";
import type { Services } from "./workbench.ts";

/**
 * The bucket name is the starting text of the bucket field, so typing “er” there makes “older”, a
 * different bucket.
 */
const config = { ...createDefaultCloudflareConfig(), authStatus: "authorized", r2BucketName: "old" } as const;
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * The assertion is retried until the text is visible, so this also serves as the wait for an
 * asynchronous change.
 */
const says = (text: string) => expect.element(page.getByText(text, { exact: false })).toBeVisible();

/**
 * The overrides are spread last and so win over the defaults. The root is removed when the test
 * ends; otherwise the next test would find two panels with the same buttons.
 */
function show(requests: Partial<Services["api"]>) {
  const root = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => root.remove());
  const openGate = vi.fn();
  const api = {
    cfGetConfig: async () => config,
    cfCheckStatus: async () => config,
    cfListUnfinished: async () => [],
    cfLastRuns: async () => ({}),
    cfPreviewSource: async () => ({ files: [], lastUrl: null }),
    onCfRuntimeInstalling() {},
    ...requests,
  };
  // The cast hides that the rest of Services is absent. Code that calls a request without a stub
  // throws, so a test must supply each one it reaches.
  const panel = mount(root, { api, preflights: { gates: { open: openGate } } } as unknown as Services);
  panel.show?.();
  return { panel, openGate };
}

test("a deploy keeps its source, and a lost authorization opens the gate only over the open panel", async () => {
  const answer = Promise.withResolvers<typeof authorizationRequirement>();
  const cfDeployPages = vi.fn(() => answer.promise);
  const { panel, openGate } = show({ cfDeployPages });
  panel.publish("/site/out/index.html");
  await press("发布到 Pages");
  expect(cfDeployPages.mock.calls[0]).toMatchObject([{ source: { kind: "html-file" } }, expect.any(Function)]);
  // Another source arrives while the deploy is pending. The card must go on showing index.html,
  // the source being deployed.
  panel.publish("/site/other.html");
  await says("index.html · HTML 文件");
  // Hidden before the answer comes: the lost authorization is then told in the panel, but no gate
  // may open.
  panel.hide?.();
  answer.resolve(authorizationRequirement);
  await says("尚未连接 Cloudflare");
  expect(openGate).not.toHaveBeenCalled();

  panel.show?.();
  // The stub's promise is already resolved, so this second deploy gets the same answer at once.
  // Now the panel is shown, and the gate opens.
  await press("发布到 Pages");
  await expect.poll(() => openGate.mock.calls[0]?.[0]).toMatchObject({ source: "cloudflare.publish" });
});

test("a source is shown with the files that would go out, and with its last address", async () => {
  const cfPreviewSource = async () => ({ files: ["index.html", "img/leaf.png"], lastUrl: "https://tea.pages.dev" });
  const { panel } = show({ cfPreviewSource });
  panel.publish("/site/tea.html");
  // The names sit in a closed disclosure, so its label has to be clicked before any of them can be
  // visible.
  await page.getByText("将发布的文件：2 个").click();
  await says("img/leaf.png");
  await says("https://tea.pages.dev");
});

test("for a page that has to be built first its project is published", async () => {
  // The stub names a project to build only for the HTML file. Asked about the project /app itself
  // it names none, so the source settles there.
  const { panel } = show({
    cfPreviewSource: async ({ kind }) => ({
      files: [],
      lastUrl: null,
      ...(kind === "html-file" && { unbuilt: "/app" }),
    }),
  });
  panel.publish("/app/index.html");
  await says("app · Node 项目");
});

test("a deploy that a reload of the window has left to itself is shown, and so is its result", async () => {
  const source = { kind: "html-file", origin: "manual-picker", sourcePath: "/site/tea.html", displayName: "" } as const;
  // The stubs hand out this very object at each call, so changing it later changes what the panel
  // reads.
  const deploy: NonNullable<LastRuns["deploy"]> = {
    request: { source },
    startedAt: Date.now(),
    progress: { stage: "uploading" },
  };
  const cfDeployPages = vi.fn();
  const { panel } = show({ cfLastRuns: async () => ({ deploy }), cfDeployState: async () => deploy, cfDeployPages });
  // This comes before the answer about the last runs has arrived. The source of the running deploy
  // must still take the card.
  panel.publish("/site/other.html");
  await says("tea.html · HTML 文件");
  await expect.element(page.getByRole("button", { name: "发布到 Pages", exact: true })).toBeDisabled();
  const earlierUrl = "https://tea-1.pages.dev";
  const result = { url: "https://tea.pages.dev", earlierUrl, withheld: [] as string[] } as PagesDeployResult;
  // The loop in resume-runs.ts asks again every half second. It finds the outcome on the same
  // object and returns its answer as the deploy's result.
  deploy.outcome = { endedAt: Date.now(), answer: result };
  await says("https://tea.pages.dev");
  await says(earlierUrl);
  // The run was followed, not started a second time.
  expect(cfDeployPages).not.toHaveBeenCalled();
  // The same path once more, but its deploy has ended, so it counts as a new source and the old
  // result goes.
  panel.publish("/site/tea.html");
  await expect.element(page.getByText("https://tea.pages.dev")).not.toBeInTheDocument();
});

// Each pair holds what is sent for “pics” and then, after a “2” is typed, for “pics2”. A consent
// or an existing bucket's choice covers “pics” alone, so the second value is “if-created”. A
// refusal covers both. A consent from another account isn't taken over, so even “pics” gets
// “if-created”.
test.each([
  ["a consent", null, { enableDevUrl: true }, [true, "if-created"]],
  ["a consent in another account", "other", { enableDevUrl: true }, ["if-created", "if-created"]],
  ["a bucket that exists", null, { enableDevUrl: false }, [false, "if-created"]],
  ["a refusal", null, { enableDevUrl: false, isPublicRefused: true }, [false, false]],
])("%s holds on after a reload of the window during the upload", async (_, accountId, access, expected) => {
  // The outcome is there from the start, so following this run ends at the first question and the
  // upload button can be pressed.
  const upload: NonNullable<LastRuns["upload"]> = {
    request: {
      bucketName: "pics",
      createIfMissing: true,
      keyPrefix: null,
      items: [{ localPath: "/a.png" }],
      ...access,
    },
    accountId,
    startedAt: Date.now(),
    progress: { stage: "objects" },
    outcome: { endedAt: Date.now(), failure: "offline" },
  };
  // Each upload fails at once, which frees the button for the next press. The unused parameter
  // gives the recorded calls their type.
  const cfUploadR2 = vi.fn((_request: { enableDevUrl: unknown }) => Promise.reject(new Error("offline")));
  show({ cfLastRuns: async () => ({ upload }), cfUploadState: async () => upload, cfUploadR2 });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  await press("上传到 R2");
  await userEvent.type(page.getByRole("textbox", { name: "目标存储桶" }), "2");
  await press("上传到 R2");
  expect(cfUploadR2.mock.calls.map(([{ enableDevUrl }]) => enableDevUrl)).toEqual(expected);
});

test("a page that may have gone public is named with its address, published to it again or taken down", async () => {
  const source = {
    kind: "html-file",
    origin: "manual-picker",
    sourcePath: "/site/tea.html",
    displayName: "Tea",
  } as const;
  const runs: UnfinishedRun[] = [{ id: "1", kind: "deploy", name: "Tea", source, address: "https://tea-1.pages.dev" }];
  const cfTakeDown = vi.fn(async () => "other-account" as TakeDownAnswer);
  const cfDeployPages = vi.fn(async (_request: object) => Promise.reject(new Error("offline")));
  show({ cfListUnfinished: async () => runs, cfTakeDown, cfDeployPages });
  await says("《Tea》没有发布完，但网页可能已经公开");
  await press("下线网页");
  // This refusal leaves the run on the list, so publishing to the address again must still be
  // possible.
  await says("这个网页属于另一个 Cloudflare 账号");
  await press("再次发布到同一地址");
  // The id ties the new deploy to the unfinished run. toEqual also fails if other defined fields
  // are sent along.
  await expect.poll(() => cfDeployPages.mock.calls[0]?.[0]).toEqual({ source, unfinishedId: "1" });
  // The list stub returns this same array, so once the run is popped, a later read finds none and
  // the notice can go.
  cfTakeDown.mockImplementation(async () => {
    runs.pop();
    return "done";
  });
  await press("下线网页");
  await expect.element(page.getByText("可能已经公开")).not.toBeInTheDocument();
});

test("a user who chose another page while the new authorization was being read keeps the focus", async () => {
  const reread = Promise.withResolvers<typeof config>();
  const cfGetConfig = vi.fn(async () => config);
  const { panel, openGate } = show({ cfGetConfig, cfDeployPages: async () => authorizationRequirement });
  panel.publish("/site/out/index.html");
  await press("发布到 Pages");
  await expect.poll(() => openGate.mock.calls.length).toBe(1);
  // From here the configuration is held back, so that the test can act while it is being read.
  cfGetConfig.mockReturnValue(reread.promise);
  // The second argument of the gate is the callback for a restored authorization. The gate is a
  // mock, so the test calls it.
  const restored = openGate.mock.calls[0]![1]();
  panel.publish("/site/other.html");
  const tab = page.getByRole("tab", { name: "发布网站" });
  await tab.click();
  reread.resolve(config);
  await restored;
  // The deploy began elsewhere in the panel; finishing the callback must not pull the focus away
  // from the tab the user clicked.
  await expect.element(tab).toHaveFocus();
});

test("what is typed outlasts an arriving configuration, and an empty token field sends no token", async () => {
  const cfSaveConfig = vi.fn(async (_request: object) => config);
  show({ cfSaveConfig });
  await page.getByRole("tab", { name: "连接 Workers AI" }).click();
  await userEvent.type(page.getByRole("textbox", { name: "Account ID" }), "mine");
  // The check answers with the stored configuration, which must not overwrite the “mine” typed
  // before it.
  await press("检测状态");
  await says("检测完成");
  await press("保存当前配置");
  await says("配置已保存。");
  expect(cfSaveConfig.mock.calls[0]?.[0]).toMatchObject({ workersAccountId: "mine", r2BucketName: "old" });
  // The untouched token has to be left out altogether, not sent as an empty value.
  expect(cfSaveConfig.mock.calls[0]?.[0]).not.toHaveProperty("workersAiApiToken");
});

test("a bucket that exists starts unticked, and a tick holds for that bucket alone", async () => {
  const cfUploadR2 = vi.fn((_request: { enableDevUrl: unknown }) => Promise.reject(new Error("offline")));
  // The folder choice yields no paths. The file chosen before it must stay, or there would be
  // nothing to upload.
  show({ cfUploadR2, cfPickR2Uploads: async (mode) => (mode === "files" ? ["/a.png"] : []) });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  for (const name of ["选择文件", "选择文件夹", "上传到 R2"]) await press(name);
  await says("上传失败：offline");
  await page.getByRole("checkbox", { name: /生成公共访问地址/ }).click();
  await press("上传到 R2");
  await userEvent.type(page.getByRole("textbox", { name: "目标存储桶" }), "er");
  await press("上传到 R2");
  // Unticked sends false and the tick on “old” sends true. Typing “er” then makes it “older”,
  // which the tick doesn't cover.
  expect(cfUploadR2.mock.calls.map(([{ enableDevUrl }]) => enableDevUrl)).toEqual([false, true, "if-created"]);
});

test("the files before them aren't uploaded while those of a large folder are still being listed", async () => {
  const folder = Promise.withResolvers<string[]>();
  const cfUploadR2 = vi.fn((_request: { items: unknown }) => Promise.reject(new Error("offline")));
  show({ cfUploadR2, cfPickR2Uploads: (mode) => (mode === "files" ? Promise.resolve(["/old.png"]) : folder.promise) });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  await press("选择文件");
  await press("选择文件夹");
  const upload = page.getByRole("button", { name: "上传到 R2", exact: true });
  // /old.png is still the last finished choice here, and an enabled button would send it in place
  // of the folder.
  await expect.element(upload).toBeDisabled();
  folder.resolve(["/new.png"]);
  await upload.click();
  expect(cfUploadR2.mock.calls[0]?.[0].items).toEqual([{ localPath: "/new.png" }]);
});

test("what a chosen folder keeps back is named, until other files are chosen", async () => {
  show({
    async cfPickR2Uploads(mode, onProgress) {
      // Only the folder choice reports files kept back, and it returns no paths: the note must
      // appear even with nothing to upload.
      if (mode === "folder") onProgress?.({ withheld: ["api/.env", "id_rsa"] });
      return mode === "files" ? ["/a.png"] : [];
    },
  });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  await press("选择文件夹");
  const note = page.getByText(/2 项留在本机.*api\/\.env, id_rsa/);
  await expect.element(note).toBeVisible();
  await press("选择文件");
  await expect.element(note).not.toBeInTheDocument();
});

test("a bucket that may be public stays private in another account", async () => {
  const cfUploadR2 = vi.fn((_request: { enableDevUrl: unknown }) => Promise.reject(new Error("offline")));
  // The new authorization belongs to a different account than the one in which the box was ticked.
  const cfAuthorize = async () => ({ ...config, accountId: "other" });
  show({ cfUploadR2, cfAuthorize, cfPickR2Uploads: async () => ["/a.png"] });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  await press("选择文件");
  await page.getByRole("checkbox", { name: /生成公共访问地址/ }).click();
  await press("重新授权");
  await says("授权完成");
  await press("上传到 R2");
  // The bucket's name is unchanged, but the tick was given in the first account and must not make
  // a bucket of the second one public.
  expect(cfUploadR2.mock.calls[0]?.[0].enableDevUrl).toBe(false);
});

// Files with different names get no base folder. Where both are called a.png, the folder they
// share is given. It ends at a whole folder: “/p/img” is common text in the second row, but not a
// common folder. Windows paths work too, with a forward slash at the end.
test.each([
  [["/p/a.png", "/p/sub/b.png"], undefined],
  [["/p/img/a.png", "/p/img2/a.png"], "/p/"],
  [["C:\\p\\a.png", "C:\\p\\sub\\a.png"], "C:\\p/"],
])("the base folder of %j is %s", (paths, baseDir) => {
  expect(uploadItemsOf(paths)[0]?.baseDir).toBe(baseDir);
});

test("the results of a large folder are drawn in parts, beginning with what failed", async () => {
  const objects = Array.from({ length: 20_000 }, (_, index) => ({
    localPath: `/assets/${index}.png`,
    key: `${index}.png`,
    publicUrl: null,
    ok: index !== 19_000,
    error: null,
  }));
  const uploaded = { bucketName: "old", devUrlBase: null, objects, successCount: 19_999, failureCount: 1 };
  show({ cfUploadR2: async () => uploaded, cfPickR2Uploads: async () => ["/assets/0.png"] });
  await page.getByRole("tab", { name: "CDN 托管" }).click();
  for (const name of ["选择文件", "上传到 R2"]) await press(name);
  await says("成功 19999 / 失败 1");
  const rows = document.querySelectorAll("#cloudflare-r2-results li");
  // The failed object is number 19,000, far beyond the fewer than 1,000 rows drawn, so it can be
  // first only if failures are put in front.
  expect([rows.length < 1_000, rows[0]?.textContent]).toEqual([true, "19000.png上传失败"]);
});
