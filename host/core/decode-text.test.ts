/*
 * Runs `decodeText` on bytes written out as hex or cut from a UTF-8 text, and compares the text,
 * the encoding name and the certainty that come back. The cases cover each legacy encoding it can
 * name, a text that suits none of them, and a last character with a missing byte.
 */
import { expect, test } from "vitest";
import { decodeText } from "./decode-text.ts";

// The EUC samples need their length: `euc-jp` and `euc-kr` are told from `big5` and `gb18030` only
// by 16 or more different characters.
test.each([
  ["gb18030", "编号,名称\n1,A股", "b1e0bac52cc3fbb3c60a312c41b9c9"],
  ["gb18030", "是", "cac7"],
  ["shift_jis", "名前,都市\n山田,東京", "96bc914f2c93738e730a8e5293632c938c8b9e"],
  ["shift_jis", "データ", "8366815b835e"],
  [
    "euc-jp",
    "これは日本語の文章です。東京で会議があります。",
    "a4b3a4eca4cfc6fccbdcb8eca4cecab8becfa4c7a4b9a1a3c5ecb5fea4c7b2f1b5c4a4aca4a2a4eaa4dea4b9a1a3",
  ],
  ["big5", "姓名,城市\n陳大文,台北", "a96da6572cabb0a5ab0ab3afa46aa4e52ca578a55f"],
  [
    "euc-kr",
    "이름,도시,주소\n김민수,서울특별시,강남구 테헤란로",
    "c0ccb8a72cb5b5bdc32cc1d6bcd20ab1e8b9cebcf62cbcadbfefc6afbab0bdc32cb0adb3b2b1b820c5d7c7ecb6f5b7ce",
  ],
  ["windows-1252", "Müller;Größe;café", "4dfc6c6c65723b4772f6df653b636166e9"],
  ["windows-1252", "don’t pay 5 € à Genève", "646f6e9274207061792035208020e02047656ee87665"],
])("text in %s: %j", (encoding, text, hex) => {
  expect(decodeText(Buffer.from(hex, "hex"))).toEqual({ text, encoding, isCertain: true });
});

test("text that fits no encoding well is uncertain", () => {
  // The best candidate is gb18030, where 1 of 14 characters (cf f0) counts as common. That is
  // about 0.07, far below the 0.7 that certainty takes.
  const cyrillic = Buffer.from("cff0e8e2e5f22c20fdf2ee20f1efe8f1eeea20f1eef2f0f3e4ede8eaeee2", "hex");
  expect(decodeText(cyrillic)?.isCertain).toBe(false);
});

test("a character that the end cuts in two is dropped only when more bytes follow", () => {
  // Drops the last of 15 bytes, so two bytes of the fifth character remain. Streaming holds them
  // back without an error; otherwise strict UTF-8 fails, and UTF-8 is chosen again by fit, now
  // with a replacement character that rules out certainty.
  const cut = Buffer.from("仓库的租金").subarray(0, -1);
  expect(decodeText(cut, { isCut: true })).toEqual({ text: "仓库的租", encoding: "utf-8", isCertain: true });
  expect(decodeText(cut)).toEqual({ text: "仓库的租\ufffd", encoding: "utf-8", isCertain: false });
});
