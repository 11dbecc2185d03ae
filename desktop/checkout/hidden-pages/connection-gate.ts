// A request filter doesn't see sockets, peer connections or early connections. So the browser gets a SOCKS 5 proxy that
// connects only to servers to which the filter has allowed a request.
import { lookup } from "node:dns/promises";
import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { pipeline } from "node:stream/promises";

export interface ConnectionGate {
  readonly proxyAddress: string;
  admit(address: string): void;
  close(): void;
}

const NO_AUTHENTICATION = Buffer.from([5, 0]);
const CONNECTED = Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]);

export async function openConnectionGate(allowsServer = (_ipAddress: string) => true): Promise<ConnectionGate> {
  const admitted = new Set<string>();

  async function tunnel(browser: Socket): Promise<void> {
    const { host, port } = await readWish(browser);
    if (!admitted.has(`${host} ${port}`)) return;
    const addresses = (await lookup(host, { all: true })).filter(({ address }) => allowsServer(address));
    if (addresses.length === 0 || browser.destroyed) return;
    // Looking the name up again could give another address than the one that was allowed.
    const server = connect({
      host,
      port,
      autoSelectFamily: true,
      lookup: (_host, _options, found) => found(null, addresses),
    });
    browser.once("close", () => server.destroy());
    await once(server, "connect");
    browser.write(CONNECTED);
    await pipeline(browser, server, browser);
  }

  const proxy = createServer((browser) => {
    // Whatever fails, the browser sees a connection that ends, and tells the page.
    browser.on("error", () => {});
    tunnel(browser)
      .catch(() => {})
      .finally(() => browser.destroy());
  });
  await once(proxy.listen(0, "127.0.0.1"), "listening");
  return {
    proxyAddress: `socks5://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    admit(address) {
      const { hostname, port, protocol } = new URL(address);
      admitted.add(`${hostname.replace(/^\[|\]$/g, "")} ${port || (protocol === "https:" ? 443 : 80)}`);
    },
    close: () => void proxy.close(),
  };
}

/** The browser sends its greeting and its wish in one piece each, and names even an IP address as text. */
async function readWish(browser: Socket): Promise<{ host: string; port: number }> {
  await once(browser, "data");
  browser.write(NO_AUTHENTICATION);
  const [wish] = (await once(browser, "data")) as [Buffer];
  const hostEnd = 5 + wish.readUInt8(4);
  return { host: wish.toString("latin1", 5, hostEnd), port: wish.readUInt16BE(hostEnd) };
}
