export const WORKING_FOLDER = ".quenvara-cloudflare-pages";

/** They hold local paths, the account's address, and earlier copies of pages. */
export const ownFolders = new Set([WORKING_FOLDER, ".html-studio", ".wrangler"]);

/** Wrangler uploads none of these, wherever they lie. */
export const skippedByWrangler = new Set(["node_modules", ".git", ".DS_Store"]);
