/**
 * Holds the list of files that make up a game and the requests that ask a model for them. The
 * first request describes the whole game; the continuation names what is absent, and the
 * correction and the remaining-files request extend it with further instructions. The list serves
 * as the measure of completeness for collecting, for the approval's wording and for the check
 * after the write, so a change here reaches all of these. Its order is also the order in which
 * missing files are reported.
 */
export const GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES: readonly string[] = [
  "package.json",
  "vite.config.js",
  "index.html",
  "src/main.jsx",
  "src/App.jsx",
  "src/styles.css",
  "game-gdd.md",
  "blueprint.json",
  "playtest.md",
];

export function buildFirstGameRequest(newFolder: string): string {
  // The wording mirrors the delivery checks: code that contains "score" and "hazard" passes two of
  // them by these words alone. Changes to those checks have to be reflected here, or the model is
  // told to meet the wrong conditions.
  return [
    "Game Live Demo project: the user has approved its generation.",
    `Project directory: ${newFolder}`,
    "Use another directory only if the user has named one.",
    `Required files: ${GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES.join(", ")}`,
    'It is a Vite and React project that starts with "npm install" and "npm run dev", and needs no other file and no picture. Give vite.config.js the base "./".',
    "Draw the game on a <canvas> in a time-stepped loop, with keyboard and pointer input, instructions, a visible score, a hazard that can end the run, and a restart.",
    "The written source is searched for these parts: a canvas, a loop or input, a reward that the screen counts, and a hazard. Call the last two score and hazard in the code, whatever the player sees.",
    "game-gdd.md holds the rules, blueprint.json the entities and tunable values, playtest.md the hypotheses and steps of a test. Invent no test results.",
    "Return one write_file tool call with the complete content for each required file.",
  ].join("\n");
}

export function buildGameLiveDemoContinuationPrompt(projectDirectory: string, missingFiles: readonly string[]): string {
  const required = GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES;
  // The progress is the list minus the missing names: with eight missing it reads 1/9. Names are
  // compared as plain text, so they must be spelled as in the list.
  return [
    "Continue the Game Live Demo file delivery.",
    `Project directory: ${projectDirectory}`,
    `Project files generated: ${required.filter((file) => !missingFiles.includes(file)).length}/${required.length}`,
    `Missing required files: ${missingFiles.join(", ")}`,
    "",
    "The previous write_file call completed successfully, but the skill deliverable is incomplete.",
    "Call write_file now for all remaining files in the same response when possible.",
    "Do not stop after blueprint.json, game-gdd.md, or package.json alone.",
    "The final deliverable must include game-gdd.md, blueprint.json, playtest.md, and a playable Node/React/Vite project with package.json, vite.config.js, index.html, and src files.",
    "Return tool calls only unless a brief final note is unavoidable.",
  ].join("\n");
}

export function buildGameCorrectionRequest(projectDirectory: string): string {
  // Passing the full list as missing makes the text say 0/9, which fits, since the reply with the
  // commands was discarded.
  return [
    buildGameLiveDemoContinuationPrompt(projectDirectory, GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES),
    "",
    "Do not inspect local directories, list files, run shell commands, or ask for command approval.",
    "Return write_file tool calls for the complete required project files now.",
  ].join("\n");
}

export function buildRemainingGameFilesRequest(
  projectDirectory: string,
  missingFiles: readonly string[],
  returnedKeys: readonly string[],
): string {
  // The returned names are the collection's keys. They tell the model what to leave out; a
  // repeated file would be skipped anyway and bring the collection no further.
  return [
    buildGameLiveDemoContinuationPrompt(projectDirectory, missingFiles),
    "",
    `Already returned in this approved project generation: ${returnedKeys.join(", ")}`,
    "Do not repeat already returned files. Return write_file tool calls for every remaining required file in this response.",
  ].join("\n");
}
