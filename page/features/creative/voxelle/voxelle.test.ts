import { afterAll, beforeAll, expect, test } from "vitest";
import { openStandInSplats, type StandInSplats } from "../../../../dev/voxelle/stand-in-splats.ts";
import { loadImageLibrary } from "../../../../host/core/image-library.ts";
import { fileNameStem, formatFileSize, validateFile } from "./picture-rules.ts";
import { parsePlyHeader } from "./ply-header.ts";
import { createTaskService, type TaskService } from "./service/task-service.ts";

const MEBIBYTE = 1024 * 1024;
let standIn: StandInSplats;
let service: TaskService;

beforeAll(async () => {
  standIn = await openStandInSplats();
  service = createTaskService(standIn.settings);
});
afterAll(() => standIn.server.close());

// The limit belongs to the accepted sizes: 20 MiB pass with a warning, and one more byte is
// refused. An empty type, which browsers give for files they don't know, is refused like a wrong
// one.
test.each([
  ["image/png", 10 * MEBIBYTE, { isAccepted: true }],
  ["image/png", 20 * MEBIBYTE, { isAccepted: true, message: "large" }],
  ["image/png", 20 * MEBIBYTE + 1, { isAccepted: false, message: "tooLarge" }],
  ["image/gif", 1, { isAccepted: false, message: "wrongType" }],
  ["", 1, { isAccepted: false, message: "wrongType" }],
])("a picture of type %j with %i bytes", (type, size, verdict) => {
  expect(validateFile({ type, size })).toEqual(verdict);
});

test("names and sizes", () => {
  // Only the last extension goes, and a name that is nothing but an extension gets a substitute.
  expect(["a.b.png", ".png", "photo"].map(fileNameStem)).toEqual(["a.b", "voxelle-result", "photo"]);
  // A single byte is shown as 1 KB, never as 0 KB.
  expect([1, 1_023 * 1_024, 1.5 * MEBIBYTE].map(formatFileSize)).toEqual(["1 KB", "1023 KB", "1.50 MB"]);
});

test("a picture becomes a model in four steps", async () => {
  const sharp = await loadImageLibrary();
  const subject = await sharp({ create: { width: 40, height: 40, channels: 3, background: "red" } })
    .png()
    .toBuffer();
  const picture = await sharp({ create: { width: 100, height: 100, channels: 3, background: "white" } })
    .composite([{ input: subject }])
    .png()
    .toBuffer();
  const taskId = await service.uploadImage(new File([new Uint8Array(picture)], "a.png", { type: "image/png" }));
  // An upload alone starts nothing, so asking too early is an error and not a status.
  await expect(service.getTaskStatus(taskId)).rejects.toThrow("has not been started");
  await service.executeTask(taskId);
  const states = [];
  for (let poll = 0; poll < 3; poll++) states.push((await service.getTaskStatus(taskId)).status);
  expect(states).toEqual(["processing", "processing", "completed"]);
  const header = parsePlyHeader(await service.downloadPly(taskId));
  expect(header).toEqual({
    format: "format binary_little_endian 1.0",
    vertexCount: expect.any(Number),
    hasFdcColor: true,
  });
  expect(header?.vertexCount).toBeGreaterThan(5_000);
});

test("a refusal is told in the service's own words, else by its status", async () => {
  // The path holds the encoded slash, so this also proves that an id can't reach into another
  // path.
  const refuse = (status: number, body: unknown) =>
    standIn.server.script("GET /sharp/api/v1/tasks/x%2Fy", { status, body });
  refuse(500, { message: "Out of memory", error: "E1" });
  await expect(service.getTaskStatus("x/y")).rejects.toThrow("Out of memory");
  refuse(400, { error: "E1" });
  await expect(service.getTaskStatus("x/y")).rejects.toThrow("E1");
  refuse(503, "<html>");
  await expect(service.getTaskStatus("x/y")).rejects.toThrow("HTTP 503: Service Unavailable");
});

test("a model without a header in its beginning has no summary", () => {
  const model = (text: string) => new TextEncoder().encode(text).buffer;
  // The spaces push the end of the header beyond the part that is searched, which gives null. A
  // header that is found but says little gives zeros instead.
  expect(parsePlyHeader(model(`ply\n${" ".repeat(256 * 1024)}end_header`))).toBeNull();
  expect(parsePlyHeader(model("ply\r\nelement vertex many\r\nend_header\r\n"))).toEqual({
    format: "format unknown",
    vertexCount: 0,
    hasFdcColor: false,
  });
});
