/*
 * Checks the reader that pulls one string field out of JSON arriving in pieces: cuts at any place,
 * growth of the value from push to push, and input that is odd or malformed.
 */
import { expect, test } from "vitest";
import { StreamingJsonStringField } from "./json-string-field.ts";

function read(text: string, pieceLength = text.length): StreamingJsonStringField {
  const field = new StreamingJsonStringField("content");
  for (let at = 0; at < text.length; at += pieceLength) field.push(text.slice(at, at + pieceLength));
  return field;
}

test("pieces may be cut anywhere", () => {
  const content = 'line "one"\n\ttwo \\ three 写入 😀\r\b\f';
  // The emoji becomes two escaped code units and one Chinese character an escape, while the other
  // stays raw, so both ways of writing a character are read.
  const escaped = JSON.stringify(content).replace("😀", "\\ud83d\\ude00").replace("写", "\\u5199");
  const args = `{"path": "a.ts", "content" : ${escaped}, "mode": "w"}`;
  for (let pieceLength = 1; pieceLength <= args.length; pieceLength++) {
    const field = read(args, pieceLength);
    expect([field.value, field.done]).toEqual([content, true]);
  }
});

test("the value grows with each piece", () => {
  const field = read('{"content":"abc');
  expect([field.value, field.started, field.done]).toEqual(["abc", true, false]);
  field.push('def"');
  // Once the closing quote is read the field is done, and a second field of the same name changes
  // nothing.
  field.push(',"content":"later"');
  expect([field.value, field.done]).toEqual(["abcdef", true]);
});

test.each([
  ["no text is an empty one", '{"content": null}', ""],
  ["an unknown escape gives its character", '{"content":"\\x\\/"', "x/"],
  ["a line break may come as it is", '{"content":"a\nb"', "a\nb"],
  ["a broken escape spoils nothing else", '{"content":"a\\u00zzb"', "a\ufffdb"],
])("%s", (_name, text, value) => {
  const field = read(text);
  expect([field.value, field.started]).toEqual([value, true]);
});
