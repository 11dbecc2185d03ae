import { readFileSync } from "node:fs";
import type { DesktopRuntime, DesktopWindow, RequestSender } from "../../../desktop/desktop-runtime.ts";
import { openExternalUrl } from "../open-external-url.ts";
import { APP_NAME } from "../shell-info.ts";
import { mainPageAddress } from "./page-files.ts";

export interface MainWindow {
  readonly window: DesktopWindow | undefined;
  open(): Promise<void>;
  /** True for the top frame of the current main window while it shows the application's own page. */
  isTrusted(sender: RequestSender): boolean;
}

export function createMainWindow(desktop: DesktopRuntime, bridgeFile: string): MainWindow {
  let current: DesktopWindow | undefined;
  const isOwnPage = (address: string) => address.split(/[?#]/)[0] === mainPageAddress;
  return {
    get window() {
      return current;
    },
    async open() {
      const window = await desktop.windows.open({
        title: APP_NAME,
        width: 1560,
        height: 980,
        minWidth: 1260,
        minHeight: 760,
        backgroundColor: "#f3f3f3",
        bridgeScript: readFileSync(bridgeFile, "utf8"),
        mayNavigate: isOwnPage,
        onOutsideAddress: (address) => void openExternalUrl(desktop.system, address),
      });
      current = window;
      window.closed.on(() => {
        if (current === window) current = undefined;
      });
      await window.load(mainPageAddress);
    },
    isTrusted: ({ windowId, isTopFrame, address }) => windowId === current?.id && isTopFrame && isOwnPage(address),
  };
}
