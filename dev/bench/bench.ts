// Prints how the application does against the floor of what it has to do, each measured in the same run.
import { fork } from "node:child_process";
import { once } from "node:events";
import { buildHost } from "../build/build-host.ts";
import { buildPage } from "../build/build-page.ts";

/**
 * A bench is imported only when its function is called, so a process loads the modules of the one
 * it runs. The position in this list is what the parent hands to the child, and the title is what
 * the command line is matched against.
 */
const benches = [
  ["The workbench on disk", async () => (await import("./workbench.ts")).benchWorkbench()],
  ["A prompt in the host", async () => (await import("./prompt.ts")).benchPrompt()],
  ["The knowledge base", async () => (await import("./knowledge.ts")).benchKnowledge()],
  ["The agenda", async () => (await import("./agenda.ts")).benchAgenda()],
  ["Feishu", async () => (await import("./feishu.ts")).benchFeishu()],
  ["Paid pictures and videos", async () => (await import("./media.ts")).benchMedia()],
  ["A long drama", async () => (await import("./drama.ts")).benchDrama()],
  ["The storyboard of a drama", async () => (await import("./storyboard.ts")).benchStoryboard()],
  ["A branded video", async () => (await import("./video.ts")).benchVideo()],
  ["Reading WeCom", async () => (await import("./wecom.ts")).benchWecom()],
  ["Customers of field sales", async () => (await import("./field-sales.ts")).benchFieldSales()],
  ["Publishing a site", async () => (await import("./publishing.ts")).benchPublishing()],
  ["A meeting of two hours", async () => (await import("./meetings.ts")).benchMeetings()],
  ["Capturing a site", async () => (await import("./website-capture.ts")).benchWebsiteCapture()],
  ["An answer in Markdown", async () => (await import("./markdown.ts")).benchMarkdown()],
  ["The window", async () => (await import("./render.ts")).benchRender()],
  ["The conversation", async () => (await import("./conversation.ts")).benchConversation()],
  ["A prompt on screen", async () => (await import("./prompt-on-screen.ts")).benchPromptOnScreen()],
  ["A long answer on screen", async () => (await import("./long-answer.ts")).benchLongAnswer()],
  ["The agenda on screen", async () => (await import("./agenda-on-screen.ts")).benchAgendaOnScreen()],
  ["Customers on screen", async () => (await import("./customers-on-screen.ts")).benchCustomersOnScreen()],
  ["The prompt library", async () => (await import("./library.ts")).benchLibrary()],
  ["Pictures in the studio", async () => (await import("./studio-pictures.ts")).benchStudioPictures()],
  ["Cutting pictures up", async () => (await import("./canvases.ts")).benchCanvases()],
  ["From start to a usable workbench", async () => (await import("./start.ts")).benchStart()],
] as const;

// Each bench runs in a process of its own. Otherwise its memory, and the stalls of the collector, would be those of all
// benches before it.
if (process.connected) {
  // Only a forked child has a channel to its parent. When the parent ends, the channel closes and
  // the child goes with it, instead of measuring on alone.
  process.on("disconnect", () => process.exit());
  // The argument is a position in the list: "3" is the agenda.
  const [title, measure] = benches[Number(process.argv[2])]!;
  console.log(`\n${title}`);
  // The lines appear only when the whole bench is done. If it throws, the process ends with a code
  // other than 0, and the parent stops there.
  for (const line of await measure()) console.log(`  ${line}`);
  // Keeps the child out of the parent's part below. It also ends the process although the listener
  // above holds the channel open.
  process.exit();
}

/**
 * All arguments together form one piece of text to look for, in any case: "agenda" picks both "The
 * agenda" and "The agenda on screen". Without arguments every title matches.
 */
const wanted = process.argv.slice(2).join(" ").toLowerCase();
// Both builds are finished before the first child starts, so they take no time from a measurement.
await Promise.all([buildPage(), buildHost()]);
for (const [index, [title]] of benches.entries()) {
  if (!title.toLowerCase().includes(wanted)) continue;
  // Waits for each child before forking the next, so that benches don't compete for the machine. A
  // child ended by a signal has null as its code, which counts as a failure too.
  const [code] = await once(fork(import.meta.filename, [`${index}`]), "exit");
  if (code !== 0) process.exit(1);
}
process.exit();
