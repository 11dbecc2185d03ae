import { availableParallelism } from "node:os";
import { playwright } from "@vitest/browser-playwright";
import { configDefaults, defineConfig } from "vitest/config";
import { findBrowser } from "./desktop/checkout/browser.ts";

const exclude = [...configDefaults.exclude, "dist/**"];

// Many tests start real programs, which a busy machine makes slow. Only a failing test waits these limits out.
const limits = { testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: 20_000 } } };

/** Tests name what they need and not every system has: `test("…", { tags: "posix" }, …)`. */
const tags = [
  {
    name: "posix",
    description: "Needs symbolic links, /bin/sh or file modes, which Windows lacks",
    skip: process.platform === "win32",
  },
];

export default defineConfig({
  test: {
    tags,
    silent: "passed-only",
    env: { CORVANTA_VERIFY_SAVES: "1" },
    projects: [
      {
        test: {
          name: "node",
          include: ["**/*.test.ts"],
          exclude: [...exclude, "**/*.page.test.ts", "tests/**"],
          // Loading the host anew for each file would take most of the time.
          isolate: false,
          unstubEnvs: true,
          ...limits,
        },
      },
      {
        // A package that is found while tests run reloads the browser, which fails them: name every one here.
        optimizeDeps: {
          include: [
            ...["lit-html", "lit-html/async-directive.js", "lit-html/directives/*.js", "zod", "entities", "parse5"],
            ...["react", "react/jsx-dev-runtime", "react-dom/client"],
          ],
        },
        test: {
          name: "page",
          include: ["**/*.page.test.ts"],
          setupFiles: ["page/empty-storage.fixture.ts", "page/separate-keys.fixture.ts"],
          exclude,
          ...limits,
          // After the Node tests, not beside them: each project takes all cores, and a starved page drops its frames.
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1280, height: 800 },
            provider: playwright({ launchOptions: { executablePath: findBrowser() } }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          name: "walks",
          include: ["tests/**/*.test.ts"],
          exclude,
          ...limits,
          testTimeout: 180_000,
          hookTimeout: 180_000,
          // Each walk starts an application with a browser of its own, which keep about two cores busy.
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
