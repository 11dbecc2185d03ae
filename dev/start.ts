// Opens the application of this checkout.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { createCheckoutRuntime } from "../desktop/checkout/checkout-runtime.ts";
import { startShell } from "../host/shell/main.ts";
import { pageScheme } from "../host/shell/window/page-files.ts";
import { velmoraSite } from "../shared/account/sites.ts";
import { buildPage, builtFolder, checkout } from "./build/build-page.ts";
import { developmentData } from "./development-data.ts";
import { startPracticeGateway } from "./gateway/practice-gateway.ts";

const { version } = JSON.parse(readFileSync(join(checkout, "package.json"), "utf8")) as { version: string };
const data = developmentData(checkout);
const hidden = process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

const gatewayIsNamed = Boolean(process.env.CORVANTA_GATEWAY_ORIGIN || velmoraSite().origin);
if (!gatewayIsNamed) process.env.CORVANTA_GATEWAY_ORIGIN = await startPracticeGateway(checkout);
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
