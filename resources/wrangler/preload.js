// Loaded ahead of wrangler when the application's own executable runs it as a script.

// Wrangler's argument parser would otherwise take a desktop runtime for a packaged application without a script argument.
process.defaultApp = true;
process.noDeprecation = true;
