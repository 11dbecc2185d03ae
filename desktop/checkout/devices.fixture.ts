// A process whose page is handed a file and records from a fake microphone, and that prints what the page learned.
import { join } from "node:path";
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const folder = process.argv[2] ?? "";
const sound = join(folder, "会议.wav");
/**
 * The sound that the fake microphone plays is also the file that is handed to the input below, so
 * one recording serves both checks.
 */
const desktop = createTestDesktop(folder, { fakeMicrophone: sound });
/**
 * `loudestFrequency` waits until some level rises above -45 dB, so that the silence before the
 * sound isn't measured. The index of the loudest level times the width of one step gives hertz:
 * with the usual `fftSize` of 2048 and 48000 samples a second a step is 23.4 Hz, and index 19
 * means about 445 Hz.
 */
const page = `<input type=file><script>
  ondrop = ({ dataTransfer }) => { window.dropped = [...dataTransfer.files] };
  async function loudestFrequency() {
    const audio = { noiseSuppression: false, echoCancellation: false };
    const context = new AudioContext();
    const analyser = new AnalyserNode(context);
    context.createMediaStreamSource(await navigator.mediaDevices.getUserMedia({ audio })).connect(analyser);
    const levels = new Float32Array(analyser.frequencyBinCount);
    do {
      await new Promise((resolve) => setTimeout(resolve, 20));
      analyser.getFloatFrequencyData(levels);
    } while (Math.max(...levels) < -45);
    return (levels.indexOf(Math.max(...levels)) * context.sampleRate) / analyser.fftSize;
  }
</script>`;
desktop.schemes.register("pages", () => new Response(page, { headers: { "content-type": "text/html" } }));
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
await window.load("pages://page/index.html");
await window.page.setInputFiles("input", sound);
const devtools = await window.page.context().newCDPSession(window.page);
for (const type of ["dragEnter", "dragOver", "drop"] as const) {
  const data = { items: [], files: [folder], dragOperationsMask: 1 };
  await devtools.send("Input.dispatchDragEvent", { type, x: 300, y: 300, data });
}
// The script below reads `dropped` as a global, which doesn't exist until the page has handled the
// drop.
await window.page.waitForFunction("window.dropped");
/**
 * A chosen file, a dropped folder, and a file made by script, whose name looks like a path though
 * nothing on the disk belongs to it.
 */
const files = `[...document.querySelector("input").files, ...dropped, new File(["x"], "/made/up")]`;
const paths = await window.runScript(`Promise.all(${files}.map(corvantaTransport.pathForFile))`);
console.log(JSON.stringify({ paths, hertz: await window.runScript("loudestFrequency()") }));
desktop.application.quit();
