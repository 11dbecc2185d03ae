/*
 * Drives the tour and the capability gates through their real dialog in a browser, with recorded
 * services in place of the host. start() builds a tour on fresh services and preferences, and the
 * small helpers press buttons and wait for text. The tests follow a setup, a replay and the
 * preflights that open gates before a feature runs, including what happens when something is
 * refused, closed midway or overtaken. Two tables at the end check the readiness rules and the
 * masking of errors without any dialog.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import {
  createDefaultDesktopPreferences,
  mergeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import { type CloudflareConfig, createDefaultCloudflareConfig } from "../../../shared/publishing/cloudflare.ts";
import "../../styles/page.css";
import {
  deriveContextualCapabilityTruth,
  type GateRequest,
  requiredCapabilityIsReady,
  targetedSetupStartStep,
} from "../gates/capability-truth.ts";
import {
  createCloudflarePublishPreflightController,
  createLlmWikiComposerOnboardingController,
  createMeetingWorkersAiSetupRequester,
} from "../preflights/feature-preflights.ts";
import { createLlmWikiAnswerPreflightController } from "../preflights/knowledge-answer.ts";
import { heldRequest, recordedServices, VALID_TOKEN } from "../recorded-services.fixture.ts";
import { sanitizeNewUserTourError } from "./mask-secrets.ts";
import { createNewUserTour } from "./tour.ts";
import type { TourPatch } from "./tour-progress.ts";

/**
 * Calls given in `changes` replace the recorded ones. The preferences live in this closure, and
 * `preferences()` and `host` let a test look at what was stored on either side.
 */
function start(changes: Partial<CorvantaApi> = {}) {
  const services = recordedServices();
  const root = Object.assign(document.body.appendChild(document.createElement("section")), { id: "new-user-tour" });
  let preferences = createDefaultDesktopPreferences();
  const stored = () => preferences.newUserTour;
  // Merges the patch and hands the result back to the tour, which otherwise would go on with the
  // preferences it was created with. `tour` is declared further down, which works because nothing
  // saves while the tour is being created.
  const save = vi.fn(async (newUserTour: TourPatch) => {
    preferences = mergeDesktopPreferences(preferences, { newUserTour });
    tour.setPreferences(stored());
  });
  const tour = createNewUserTour(root, { ...services.api, ...changes }, { stored, save });
  return { tour, root, save, preferences: stored, host: services.stored };
}

const dialog = page.getByRole("dialog");
/**
 * Exact, because "稍后" would otherwise also match "稍后设置".
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Clicks one after another, since a button may appear only once the one before it has been
 * pressed.
 */
const press = async (...names: string[]) => {
  for (const name of names) await button(name).click();
};
const says = (text: string) => expect.element(dialog).toMatchTextContent(text);
const isGone = () => expect.element(dialog).not.toBeInTheDocument();

async function enterToken(token: string): Promise<void> {
  // The triple click selects what the field holds, so a second token replaces a refused one
  // instead of being added to it. Enter submits the form.
  await page.getByLabelText("API Token").tripleClick();
  await userEvent.keyboard(`${token}{Enter}`);
}

const publishing: GateRequest = { capability: "cloudflare.authorization", source: "artifact.publish", mode: "hard" };
const agenda: GateRequest = { capability: "feishu.account", source: "agenda.feishu-sync", mode: "hard" };

afterEach(() => document.body.replaceChildren());

test("the offer steps aside for a thread, whose buttons it would cover; a setup that has begun stays", async () => {
  const workbench = document.body.appendChild(document.createElement("section"));
  Object.assign(workbench, { id: "view-workbench", className: "active is-empty-thread" });
  const { tour } = start();
  await tour.offerAfterLogin();
  await says("连接更多能力");
  // Each change of the class is followed by render(), which draws the card afresh.
  workbench.classList.remove("is-empty-thread");
  tour.render();
  await isGone();
  workbench.classList.add("is-empty-thread");
  tour.render();
  await press("连接 Cloudflare");
  workbench.classList.remove("is-empty-thread");
  tour.render();
  await says("授权 Cloudflare");
});

test("the first setup connects both services, masks a refused token and keeps the publishing names", async () => {
  const { tour, host, preferences } = start();
  await tour.offerAfterLogin();
  await press("连接 Cloudflare");
  await says("授权 Cloudflare");
  await press("连接 Cloudflare", "下一步", "打开 Workers AI");
  // The bucket name is set after the tour has read the config. A save built from that earlier
  // reading would lose it, which the expectation on r2BucketName would show.
  host.config = { ...host.config, r2BucketName: "photos" };
  await enterToken("wrong-token");
  // Both the account and the token are masked in the refusal, hence two marks.
  await says("账号 [redacted] 不接受 [redacted]");
  await enterToken(VALID_TOKEN);
  await says("Cloudflare 已连接");
  // enterToken types the token alone, so "account-1" comes from what the form had filled in.
  expect(host.config).toMatchObject({ r2BucketName: "photos", workersAccountId: "account-1" });

  await press("连接飞书");
  await says("同步日历和任务");
  await press("连接飞书", "完成");
  await isGone();
  expect(preferences()).toMatchObject({
    cloudflare: { lastCompletedStep: "configure" },
    feishu: { lastCompletedStep: "connect" },
  });
});

test("a declined offer isn't made again", async () => {
  const { tour, root } = start();
  await tour.offerAfterLogin();
  await press("稍后设置");
  await tour.offerAfterLogin();
  // Can be checked at once: offerAfterLogin draws its offer before it resolves, so a second one
  // would already be visible.
  expect(root.hidden).toBe(true);
});

test("the replay goes on where it was left, and stays at its step when the save is refused", async () => {
  const { tour, save, preferences } = start();
  await tour.openNewUserTourFromSettings();
  // One press leads from step 1 to step 2, and the replay is closed there; reopening it must show
  // "2 / 5" and not the start.
  await press("下一步", "关闭引导");
  await tour.openNewUserTourFromSettings();
  await says("2 / 5");
  // Refuses just the next save. The ones after it reach the real implementation again, so the same
  // button works on the second try.
  save.mockRejectedValueOnce(new Error("The disk is full."));
  await press("下一步");
  await says("The disk is full.");
  await says("2 / 5");
  // Three presses lead from step 2 to step 5, whose button finishes the replay.
  await press("下一步", "下一步", "下一步", "完成");
  await isGone();
  expect(preferences().replay.offerStatus).toBe("completed");
});

test("a question without Workers AI offers local search once", async () => {
  const { tour } = start();
  const answer = vi.fn(async () => {});
  const preflight = createLlmWikiAnswerPreflightController(tour, { answer });
  await preflight.request("first");
  await press("使用本地检索");
  // The choice made for the first question holds for the second, which is answered as "local-text"
  // without a gate.
  await preflight.request("second");
  await isGone();
  expect(answer.mock.calls).toEqual([
    ["first", "local-text"],
    ["second", "local-text"],
  ]);
});

test("a user who wants no Cloudflare passes over the gate once, in the knowledge base and in the composer", async () => {
  const { tour } = start();
  const answer = vi.fn(async () => {});
  const questions = createLlmWikiAnswerPreflightController(tour, { answer });
  await questions.request("question");
  await press("稍后");
  // The first request was held back by the gate and gave no answer. After "稍后" the same question
  // goes through as "auto", so one call is expected in all.
  await questions.request("question");
  expect(answer.mock.calls).toEqual([["question", "auto"]]);

  const composer = createLlmWikiComposerOnboardingController(tour);
  // Passing over the gate in the knowledge base doesn't count here: the composer asks once for
  // itself. false means that the gate took the request, true that it may go on.
  expect(await composer.request({ restore() {} })).toBe(false);
  await press("稍后");
  expect(await composer.request({ restore() {} })).toBe(true);
  await isGone();
});

test("a gate says why its first authorization takes long", async () => {
  const onCfRuntimeInstalling = vi.fn<CorvantaApi["onCfRuntimeInstalling"]>();
  // The authorization is never resolved, which keeps the action pending; the installation line is
  // drawn only while one is.
  const { tour } = start({ cfAuthorize: heldRequest<CloudflareConfig>().request, onCfRuntimeInstalling });
  await tour.gates.open(publishing, () => {});
  await press("连接 Cloudflare");
  // Calls the listener that the tour registered when it was created, as the host would when an
  // installation starts.
  onCfRuntimeInstalling.mock.lastCall?.[0](true);
  await says("正在安装 wrangler");
});

test("a gate sets Workers AI up and hands the question back; the next one is answered by meaning", async () => {
  const { tour, host } = start();
  // The form's account ID is required, and enterToken doesn't type one. With no Workers AI account
  // saved, the form takes this ID instead.
  host.config.accountId = "account-1";
  const panel = { answer: vi.fn(async () => {}), restore: vi.fn(), setBusy: vi.fn() };
  const preflight = createLlmWikiAnswerPreflightController(tour, panel);
  await preflight.request("question");
  await press("打开 Workers AI");
  await enterToken(VALID_TOKEN);
  await press("返回知识库");
  // The gate gives the question back to the panel and doesn't ask it. The answer comes only from
  // the second request, which now passes without a gate.
  expect(panel.restore.mock.calls).toEqual([["question"]]);
  await preflight.request("question");
  expect([panel.answer.mock.calls, panel.setBusy.mock.lastCall]).toEqual([[["question", "auto"]], [false]]);
});

test("closing a gate during its authorization cancels that, and the feature never resumes", async () => {
  // Held open so that the test can close the gate while the authorization still runs, and let it
  // succeed afterwards.
  const authorization = heldRequest<CloudflareConfig>();
  const cfConnectorCancel = vi.fn(recordedServices().api.cfConnectorCancel);
  const { tour, host } = start({ cfAuthorize: authorization.request, cfConnectorCancel });
  const restore = vi.fn();
  await tour.gates.open(publishing, restore);
  await press("连接 Cloudflare");
  // While the authorization runs the other buttons are locked, but closing still works.
  await expect.element(button("稍后")).toBeDisabled();
  await press("关闭引导");
  // The success arrives after the gate has been closed. It must neither call restore nor bring the
  // gate back: one cancel, no restore, no gate held.
  authorization.resolve({ ...host.config, authStatus: "authorized" });
  await isGone();
  expect([cfConnectorCancel.mock.calls.length, restore.mock.calls.length, tour.gates.getState()]).toEqual([1, 0, null]);
});

test("a gate says why Feishu isn't connected, in words", async () => {
  // The host's message is made of codes; the dialog must show a sentence in their place.
  const connectFeishu = () => Promise.reject(new Error("agenda.sourceOffline AGENDA_SOURCE_OFFLINE"));
  const { tour } = start({ connectFeishu });
  await tour.gates.open(agenda, vi.fn());
  await press("连接飞书");
  await says("飞书暂时无法连接，请检查网络后重试。");
});

test("a new gate drops the old one, and a restore that opens the next gate keeps the dialog", async () => {
  const { tour } = start();
  const dropped = vi.fn();
  await tour.gates.open(agenda, dropped);
  // The restore opens another gate while the action that called it is still finishing. That action
  // must not clear the new gate when it ends.
  await tour.gates.open(publishing, () => tour.gates.open(agenda, vi.fn()));
  await press("连接 Cloudflare", "返回交付物");
  await says("连接飞书后同步日程");
  // Enabled only if opening the second gate also dropped the pending action of the first;
  // otherwise its buttons would stay locked.
  await expect.element(button("连接飞书")).toBeEnabled();
  expect(dropped).not.toHaveBeenCalled();
});

test("of two publish requests only the later one acts", async () => {
  const { tour, host } = start();
  host.config.authStatus = "authorized";
  const open = vi.fn();
  const publish = createCloudflarePublishPreflightController(tour, open);
  // Both are started before either has finished its check, so the first is already out of date
  // when its result arrives.
  await Promise.all([publish("first", "artifact.publish"), publish("second", "html-studio.publish")]);
  expect(open.mock.calls).toEqual([["second"]]);
});

test("a failed check is reported without the host's words, and only for the current request", async () => {
  // The rejection carries something like a token, so a report that passed the host's error on
  // would reveal it.
  const { tour } = start({ cfGetConfig: () => Promise.reject(new Error("token=abc")) });
  const report = vi.fn();
  const setup = createMeetingWorkersAiSetupRequester(tour, report);
  const ask = () => setup.request({ source: "meeting.live-transcribe", restore() {} });
  // Both callers learn that they are gated, but the failure of the overtaken request isn't
  // reported, which leaves a single report with fixed wording.
  expect(await Promise.all([ask(), ask()])).toEqual(["gated", "gated"]);
  expect(report.mock.calls).toEqual([
    ["Failed to check Workers AI configuration", new Error("configuration check failed")],
  ]);
});

/**
 * A credential and an account without a test result: enough for live transcription, not for
 * semantic search, which also wants a test and a vector dimension.
 */
const untested = { workersAiCredentialConfigured: true, workersAccountId: "a" };

// The last column is "ready" or the step at which a targeted setup starts. For live transcription
// a doubtful OAuth status leads back to "authorize", even with a credential saved; semantic search
// goes to "workers-ai" in both of its unready cases.
test.each<[GateRequest["source"], Partial<CloudflareConfig>, string]>([
  ["meeting.live-transcribe", untested, "ready"],
  ["meeting.live-transcribe", { ...untested, workersAiOAuthStatus: "unknown" }, "authorize"],
  ["meeting.live-transcribe", { authStatus: "authorized" }, "workers-ai"],
  ["meeting.live-transcribe", { authStatus: "authorized", workersAiOAuthStatus: "needs-permission" }, "authorize"],
  ["doz-ariz.semantic-search", { workersAiOAuthStatus: "available" }, "workers-ai"],
  ["doz-ariz.semantic-search", untested, "workers-ai"],
  ["doz-ariz.semantic-search", { ...untested, workersAiLastTestAt: "then", workersAiVectorDimension: 1024 }, "ready"],
])("Workers AI for %s with %j: %s", (source, config, outcome) => {
  const request: GateRequest = { capability: "cloudflare.workers_ai", source, mode: "soft" };
  // Each row overrides the defaults, so it names only the fields that matter to it. Feishu
  // connections play no part, hence the empty list.
  const truth = deriveContextualCapabilityTruth({ ...createDefaultCloudflareConfig(), ...config }, []);
  expect(requiredCapabilityIsReady(request, truth) ? "ready" : targetedSetupStartStep(request, truth)).toBe(outcome);
});

// The separators stay in place, and a value ends at a comma or semicolon. In the last row "id" is
// the beginning of "id-and-more": replacing the shorter value first would leave "-and-more"
// readable.
test.each([
  ["accessToken=abc, again", "accessToken=[redacted], again"],
  ["Authorization: Bearer abc", "Authorization: [redacted] [redacted]"],
  ["authorization  Bearer abc", "authorization  Bearer [redacted]"],
  ["Authorization abc; API-Key : def", "Authorization [redacted]; API-Key : [redacted]"],
  ["refused id-and-more", "refused [redacted]"],
])("%j is shown as %j", (message, shown) => {
  expect(sanitizeNewUserTourError(new Error(message), { account: "id", nested: ["id-and-more"] })).toBe(shown);
});
