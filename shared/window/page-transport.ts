/** What the desktop runtime offers the bridge script of a window's own page. */
export interface PageTransport {
  /** Fails with "Error invoking remote method '<channel>': <name>: <message>". */
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  listen(channel: string, listener: (payload: unknown) => void): () => void;
  /** The path of a file that the user picked or dropped; empty for one that isn't on the disk. */
  pathForFile(file: File): Promise<string>;
}
