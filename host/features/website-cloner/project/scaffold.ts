import packages from "../../../../resources/website-cloner/packages.json" with { type: "json" };
import type { ProjectContents } from "../pack/evidence-documents.ts";

export const jsonFileText = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`;

export const POSTCSS_WITHOUT_PLUGINS = "const config = { plugins: {} }\n\nexport default config\n";

const nextConfig = `const config = {
  output: "export",
  images: { unoptimized: true },
}

export default config
`;

const tsconfig = {
  compilerOptions: {
    target: "ES2020",
    lib: ["dom", "dom.iterable", "esnext"],
    allowJs: true,
    skipLibCheck: true,
    strict: false,
    noImplicitAny: false,
    noEmit: true,
    esModuleInterop: true,
    module: "esnext",
    moduleResolution: "bundler",
    resolveJsonModule: true,
    isolatedModules: true,
    jsx: "react-jsx",
    incremental: true,
    plugins: [{ name: "next" }],
    paths: { "@/*": ["./src/*"] },
  },
  include: ["next-env.d.ts", "**/*.ts", "**/*.tsx", ".next/types/**/*.ts", ".next/dev/types/**/*.ts"],
  exclude: ["node_modules"],
};

/** The files that every cloned project starts from. A repair never installs again, so its packages are fixed here. */
export function scaffoldFiles(folderName: string): ProjectContents {
  const name =
    folderName
      .toLowerCase()
      .match(/[a-z\d]+/g)
      ?.join("-") ?? "site";
  const scripts = { dev: "next dev", build: "next build" };
  return new Map([
    ["package.json", jsonFileText({ name, version: "0.1.0", private: true, scripts, ...packages })],
    ["next.config.mjs", nextConfig],
    ["tsconfig.json", jsonFileText(tsconfig)],
    ["postcss.config.mjs", POSTCSS_WITHOUT_PLUGINS],
  ]);
}
