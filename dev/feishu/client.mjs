// The practice version of Feishu's command-line client. It hands its command line to the stand-in service, whose
// address is in the file that its first argument names, and prints what that answers.
import { readFileSync, writeSync } from "node:fs";
import { request } from "node:http";
import { createInterface } from "node:readline";

const [originFile, ...words] = process.argv.slice(2);
if (words[0] === "--version") {
  writeSync(1, "lark-cli version 1.0.56\n");
  process.exit();
}
const content = words.includes("--content") ? words[words.indexOf("--content") + 1] : "";
const file = /^@[^/\\]+$/.test(content) ? readFileSync(content.slice(1), "utf8") : undefined;

request(`${readFileSync(originFile, "utf8")}/commands`, { method: "POST" }, async (response) => {
  for await (const line of createInterface(response)) {
    const { stdout = "", stderr = "", floods, exitCode } = JSON.parse(line);
    while (floods) writeSync(1, "x".repeat(1 << 16));
    process.stderr.write(stderr);
    process.stdout.write(stdout);
    process.exitCode = exitCode;
  }
}).end(JSON.stringify({ words, file, env: process.env, cwd: process.cwd(), pid: process.pid }));
