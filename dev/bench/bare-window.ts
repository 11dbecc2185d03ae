// Run as a process of its own: the desktop runtime with one window and an empty page, the least that a start can be.
import { createCheckoutRuntime } from "../../desktop/checkout/checkout-runtime.ts";
import { now } from "./measure.ts";

const profile = process.argv[2] ?? "";
const desktop = createCheckoutRuntime({
  profile,
  applicationFolder: profile,
  version: "0",
  applicationScheme: "bare",
  hidden: true,
});
desktop.schemes.register(
  "bare",
  () => new Response("<title>Empty</title>", { headers: { "content-type": "text/html" } }),
);
await desktop.application.whenReady();
const window = await desktop.windows.open({
  title: "Empty",
  width: 1560,
  height: 980,
  minWidth: 1260,
  minHeight: 760,
  backgroundColor: "#f3f3f3",
  icon: "",
  titleBar: { style: "inset", x: 0, y: 0 },
  hideMenuBar: true,
  bridgeScript: "",
  mayNavigate: () => true,
  onOutsideAddress: () => undefined,
});
window.finishedLoading.on(() => {
  console.log(String(now()));
  desktop.application.quit();
});
await window.load("bare://page/index.html");
