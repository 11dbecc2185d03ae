/*
 * Makes the runtime and the window that the fixtures work with. The runtime is hidden and keeps
 * its profile inside the given folder. The caller's options are spread last and so win over the
 * defaults.
 */
import { join } from "node:path";
import type { DesktopRuntime } from "../desktop-runtime.ts";
import { type CheckoutOptions, createCheckoutRuntime } from "./checkout-runtime.ts";

export const createTestDesktop = (folder: string, options?: Partial<CheckoutOptions>): DesktopRuntime =>
  createCheckoutRuntime({
    profile: join(folder, "profile"),
    applicationFolder: folder,
    version: "0",
    applicationScheme: "pages",
    hidden: true,
    ...options,
  });

export const openTestWindow = (desktop: DesktopRuntime, onOutsideAddress: (address: string) => void) =>
  desktop.windows.open({
    title: "Test",
    width: 800,
    height: 600,
    minWidth: 1,
    minHeight: 1,
    backgroundColor: "#000000",
    icon: "",
    titleBar: { style: "inset", x: 0, y: 0 },
    hideMenuBar: true,
    bridgeScript: "",
    mayNavigate: (address) => address.startsWith("pages://"),
    onOutsideAddress,
  });
