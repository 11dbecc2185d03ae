// Opens the application of this checkout.

import { subscribe } from "node:diagnostics_channel";
import { accessSync, constants, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { findBrowser } from "../desktop/checkout/browser.ts";
import { createCheckoutRuntime } from "../desktop/checkout/checkout-runtime.ts";
import { inPlainWords, isStorageFailure } from "../host/core/storage/storage-failure.ts";
import { pageScheme } from "../host/shell/window/page-files.ts";
import { velmoraSite } from "../shared/account/sites.ts";
import { loadHost } from "./build/build-host.ts";
import { buildPage } from "./build/build-page.ts";
import { builtFolder, checkout } from "./build/when-outdated.ts";
import { developmentData } from "./development-data.ts";
import { practiceServices } from "./practice/services.ts";
import { createStandIns } from "./practice/stand-ins.ts";
import { removeTracesOfStart } from "./setup/users-environment.ts";

/**
 * Read before any build, since a build sets NODE_ENV to "production". removeTracesOfStart later
 * puts this value back, or deletes the variable if it was undefined.
 */
const nodeEnvironment = process.env.NODE_ENV;
const { version } = JSON.parse(readFileSync(join(checkout, "package.json"), "utf8")) as { version: string };
const data = developmentData(checkout);
// A recursive mkdirSync is content with a folder that exists, so it takes accessSync to notice one
// that can't be written to.
try {
  for (const folder of Object.values(data)) {
    mkdirSync(folder, { recursive: true });
    accessSync(folder, constants.W_OK);
  }
} catch {
  console.error(`Corvanta can't write to its data folder, ${data.localAppRoot}.`);
  console.error("Make it writable, or name another folder in CORVANTA_DEV_DATA_ROOT.");
  process.exit(1);
}
// Called only for the error it throws: without a browser the start ends here with that message,
// before the runtime is created.
try {
  findBrowser();
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}
const hasDisplay = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
const hidden = !hasDisplay || process.env.CORVANTA_HIDDEN === "1";
/**
 * An unset or unreadable port turns into NaN, and NaN or 0 into undefined, so no port is passed
 * on.
 */
const desktop = createCheckoutRuntime({
  profile: data.userData,
  applicationFolder: checkout,
  version,
  applicationScheme: pageScheme,
  hidden,
  icon: `data:image/svg+xml;base64,${readFileSync(join(checkout, "resources/brand/mark.svg"), "base64")}`,
  fakeMicrophone: process.env.CORVANTA_FAKE_MICROPHONE,
  devtoolsPort: Number(process.env.CORVANTA_DEVTOOLS_PORT) || undefined,
});

/** What the user can mend is told without a stack. */
function giveUp(error: unknown): never {
  console.error((inPlainWords(error, "en-US") as Error).message);
  process.exit(1);
}

/**
 * Storage failures end with a plain message; anything else is thrown on and keeps its stack.
 */
function giveUpOnFullDisk(error: unknown): never {
  if (isStorageFailure(error)) giveUp(error);
  throw error;
}

// The claim comes before the gateway and the builds, so a second start leaves without having begun
// either.
if (!(await desktop.application.claimSingleInstance().catch(giveUp))) {
  console.log("Corvanta is open already; its window has come to the front.");
  process.exit();
}
let absence: string | undefined;
/**
 * An origin from the environment or from the site is enough. Otherwise the practice gateway is
 * loaded and started, and its origin goes into the environment before the host is loaded.
 */
const gatewayIsNamed = Boolean(process.env.CORVANTA_GATEWAY_ORIGIN || velmoraSite().origin);
if (!gatewayIsNamed) {
  const { startPracticeGateway } = await import("./gateway/practice-gateway.ts");
  const gateway = await startPracticeGateway(data.localAppRoot).catch(giveUp);
  process.env.CORVANTA_GATEWAY_ORIGIN = gateway.origin;
  absence = gateway.absence;
}
// The browser takes a while to come up; everything else is loaded and built meanwhile. That work holds the event loop,
// so it begins only when the browser's process has been spawned.
const spawned = new Promise((resolve) => subscribe("child_process", resolve));
// Whichever comes first ends the wait. The race also lets a failing whenReady through when no
// process is ever spawned.
await Promise.race([spawned, desktop.application.whenReady()]).catch(giveUpOnFullDisk);
const [{ startShell }] = await Promise.all([loadHost(), buildPage()]);
// This has to come after the builds, which change NODE_ENV, and before startShell, so that
// processes the host starts inherit the cleaned environment.
removeTracesOfStart(process.env, checkout, nodeEnvironment);
// The map's script comes from one address whoever pays for its key, so the stand-in answers there.
if (process.env.CORVANTA_PRACTICE === "1") (await import("./map/serve-sdk.ts")).serveStandInMap(desktop.schemes);
const practice = process.env.CORVANTA_PRACTICE_UPDATE ? await import("./releases/practice-update.ts") : undefined;
/**
 * Without a practice update the left side is undefined, and the plain desktop is used.
 */
const host = await startShell((await practice?.withPracticeUpdate(desktop)) ?? desktop, {
  localAppRoot: data.localAppRoot,
  builtFolder,
  standIns: createStandIns(practiceServices, data.localAppRoot, process.env),
}).catch(giveUpOnFullDisk);
console.log(`Corvanta is open${hidden ? ", hidden" : ""}. Its data lies in ${data.localAppRoot}`);
// Asked only once the shell has started, because the language comes from the host's preferences.
// Without a host, or with a language other than "en-US", the text is Chinese.
if (absence) {
  const isEnglish = host?.preferences.language === "en-US";
  await desktop.dialogs.ask({
    title: isEnglish ? "Your model server doesn't answer" : "你的模型服务器没有响应",
    message: isEnglish
      ? "A first sign-in, chats and pictures have to wait for it. Once it answers, they work without a restart."
      : "首次登录、对话和图片生成要等它恢复响应，之后无需重启即可使用。",
    detail: absence,
    buttons: [isEnglish ? "Continue" : "继续"],
  });
}
