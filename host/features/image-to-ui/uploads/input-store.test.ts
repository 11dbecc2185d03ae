/*
 * Runs the input store on real files in a fresh folder for each case. The uploads are tiny byte
 * sequences with just enough header to count as their type, and a refusal is told by its error
 * code together with an input folder that stays empty. What is kept, copied and swept is checked
 * through the ids that an upload returns.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { ImageToUiInputs } from "./input-store.ts";

/**
 * Eight signature bytes and 18 of filler make 26, just over the 24 that a PNG needs.
 */
const png = Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), Buffer.alloc(18, 7)]).toString("base64");
const upload = (change = {}) => ({ name: " a.png ", mimeType: "image/png", data: png, ...change });
const mp4 = upload({ mimeType: "video/mp4", data: Buffer.from("0000ftypisom00000000").toString("base64") });

test("an upload is kept with a copy for each job, and goes once nothing names it", () => {
  const folder = createTestFolder();
  const inputs = new ImageToUiInputs(folder);
  const [first, second] = inputs.upload([upload(), upload({ name: "b.png" })]);
  expect(first).toMatchObject({ name: "a.png", mimeType: "image/png", size: 26 });
  const job = join(folder, "jobs", "one");
  expect(inputs.copyToJob([first!.id], job)).toEqual([{ path: join(job, `${first!.id}.png`), mimeType: "image/png" }]);

  writeFileSync(join(folder, "inputs", "notes.txt"), "");
  inputs.upload([upload()], new Set([second!.id]));
  expect(() => inputs.read(first!.id)).toThrow(expect.objectContaining({ code: "not_found" }));
  expect(inputs.read(second!.id).bytes.toString("base64")).toBe(png);
  // Two files for the second input, two for the new one, and notes.txt, which carries no input id
  // and so survives.
  expect(readdirSync(join(folder, "inputs"))).toHaveLength(5);
});

// The first case ends in "x=", whose spare low bits aren't zero, so encoding the bytes again gives
// another letter. The third keeps 12 bytes: the signature is whole, but the length is below 24.
test.each([
  ["a text that decodes but isn't canonical Base64", [upload({ data: `${png.slice(0, -2)}x=` })]],
  ["a picture of another type", [upload({ mimeType: "image/webp" })]],
  ["a picture that ends after its signature", [upload({ data: Buffer.from(png, "base64").toString("base64", 0, 12) })]],
  ["a path for a name", [upload({ name: "../a.png" })]],
  ["a recording beside a picture", [upload(), mp4]],
  ["six files", Array.from({ length: 6 }, () => upload())],
])("refuses %s and keeps nothing", (_, files) => {
  const folder = createTestFolder();
  const inputs = new ImageToUiInputs(folder);
  expect(() => inputs.upload(files)).toThrow(expect.objectContaining({ code: "invalid_request" }));
  expect(readdirSync(join(folder, "inputs"))).toEqual([]);
});

test("the pictures of earlier projects never stand in the way of an upload", () => {
  const inputs = new ImageToUiInputs(createTestFolder());
  const retained = new Set<string>();
  for (let index = 0; index < 21; index += 1) {
    for (const { id } of inputs.upload(Array(5).fill(upload()), retained)) retained.add(id);
  }
  expect(retained.size).toBe(105);
});
