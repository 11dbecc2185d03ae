// Opens the application of this checkout.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { createCheckoutRuntime } from "../desktop/checkout/checkout-runtime.ts";
import { startShell } from "../host/shell/main.ts";
import { pageScheme } from "../host/shell/window/page-files.ts";
import { buildPage, builtFolder, checkout } from "./build/build-page.ts";
import { developmentData } from "./development-data.ts";

const { version } = JSON.parse(readFileSync(join(checkout, "package.json"), "utf8")) as { version: string };
const data = developmentData(checkout);
const hidden = process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

await buildPage();
const desktop = createCheckoutRuntime({
  profile: data.userData,
  applicationFolder: checkout,
  version,
  applicationScheme: pageScheme,
  hidden,
  devtoolsPort: Number(process.env.CORVANTA_DEVTOOLS_PORT) || undefined,
});
if (await startShell(desktop, { localAppRoot: data.localAppRoot, builtFolder })) {
  console.log(
    `Corvanta is open${hidden ? ", hidden, since there is no display" : ""}. Its data lies in ${data.localAppRoot}`,
  );
} else {
  console.log("Corvanta is open already; its window has come to the front.");
  process.exit();
}
