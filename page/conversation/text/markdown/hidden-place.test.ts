/*
 * Pins down when the words of a link count as naming another place than the one it leads to. The
 * first table pairs words and addresses with the host to be reported, or undefined where the two
 * agree or the words hold no address. The second lists code names, versions and sentences that
 * look like addresses but must not be read as such. A change to the patterns has to satisfy both,
 * since widening them for one table easily breaks the other.
 */
import { expect, test } from "vitest";
import { placeHiddenBy } from "./hidden-place.ts";

test.each([
  ["https://bank.example", "https://evil.example/login", "evil.example"],
  ["bank.example/login", "https://evil.example:8443/", "evil.example:8443"],
  ["our bank: www.bank.example", "https://www.bank.example.evil.test/", "www.bank.example.evil.test"],
  ["https://bank.example", "https://bank.example@evil.example/", "evil.example"],
  ["b\u200bank.example", "https://evil.example/", "evil.example"],
  ["bank.com.", "https://evil.example/", "evil.example"],
  ["bank。com", "https://evil.example/", "evil.example"],
  ["bank․com", "https://evil.example/", "evil.example"],
  ["bank．com/login", "https://evil.example/", "evil.example"],
  ["银行。中国", "https://evil.example/", "evil.example"],
  ["例子.com", "https://evil.example/", "evil.example"],
  ["Go to bank.com now", "https://evil.example/", "evil.example"],
  ["请登录https://bank.com，再付款", "https://evil.example/", "evil.example"],
  ["https://bank.com@evil.example/", "https://evil.example/", "evil.example"],
  ["https://intranet", "https://evil.example/", "evil.example"],
  ["192.168.1.1", "https://evil.example/", "evil.example"],
  ["8.8.8.8", "https://evil.example/", "evil.example"],
  ["allegro.pl", "https://evil.example/", "evil.example"],
  ["ｂａｎｋ．ｃｏｍ", "https://evil.example/", "evil.example"],
  ["b\u0332a\u0332n\u0332k\u0332.\u0332c\u0332o\u0332m\u0332", "https://evil.example/", "evil.example"],
  // The letters behind the dot are Cyrillic.
  ["bank.сом", "https://evil.example/", "evil.example"],
  ["аррӏе.com", "https://аррӏе.com/", "xn--80ak6aa92e.com"],
  ["bank·com™", "https://evil.example/", "evil.example"],
  ["\u202emoc.knab", "https://evil.example/", "evil.example"],
  ["www.bank.travel", "https://evil.example/", "evil.example"],
  ["bank.info", "https://evil.example/", "evil.example"],
  ["请登录my-bank.top，再付款", "https://evil.example/", "evil.example"],
  ["repubblica.it.", "https://evil.example/", "evil.example"],
  ["bank.info", "https://www.bank.info/login", undefined],
  ["notion.so/page", "https://evil.example/", "evil.example"],
  ["[::1]:3000", "https://evil.example/", "evil.example"],
  ["localhost:3000", "https://evil.example/", "evil.example"],
  ["localhost:3000", "http://localhost:9000/", "localhost:9000"],
  ["localhost:3000", "http://127.0.0.1:3000/", undefined],
  ["https://bank.example", "https://www.bank.example/a", undefined],
  ["请访问bank.example。谢谢", "https://bank.example/", undefined],
  ["例子.com", "https://xn--fsqu00a.com/", undefined],
  ["münchen.de", "https://münchen.de/", undefined],
  ["почта.com", "https://почта.com/", undefined],
  ["https://user@bank.example:443/?next=evil.example", "https://bank.example/", undefined],
  ["bank.example", "http://login.bank.example/", undefined],
  ["the bank", "https://evil.example/", undefined],
  ["Node.js", "https://nodejs.org/", undefined],
  ["README.md", "https://code.example/README.md", undefined],
  ["src/app.ts:12, e.g. this", "https://code.example/", undefined],
  ["Array.prototype.map", "https://docs.example/", undefined],
  ["v1.2.3 and 1.2.3.4.5", "https://code.example/", undefined],
  ["看完了。谢谢", "https://code.example/", undefined],
  ["1.bank.example", "https://bank.example/", undefined],
  ["my\u2011bank.com", "https://my-bank.com/", undefined],
  ["http://bank.example:80/", "https://bank.example/", undefined],
])("the words %j of a link to %s hide %s", (label, address, place) => {
  // The link's whole host is expected, not the place named in the words.
  expect(placeHiddenBy(label, address)).toBe(place);
});

// Each spread array only groups its row; the test receives one string at a time.
test.each([
  ...["`torch.nn`", "console.info", "libc.so", "main.cc", ".env.example", "com.example.app", "ASP.NET Core"],
  ...["this.logger.info", "$toast.info()", "requirements.in", "user.id", "Array.at", "README.md"],
  ...["Socket.IO", "OpenSSL 3.0.13.1", "It works.So we go on", "完成了。网络正常", "1.公司", "2.test it"],
])("%j is no address", (label) => {
  // The link leads to a site that none of these words name, so undefined can only mean that no
  // address was read in them, not that the hosts agreed.
  expect(placeHiddenBy(label, "https://code.example/")).toBeUndefined();
});
