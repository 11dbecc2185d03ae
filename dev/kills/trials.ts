// The one list of trials. `npm run kills` runs each at random moments, and `npm test` at its fixed ones.

export { keepingAnAgenda as agenda } from "./agenda.ts";
export { makingQuickFilms as films } from "./films.ts";
export { payingForMedia as media } from "./media.ts";
export { orderingPages as pages } from "./pages.ts";
export { restlessUsers as restless } from "./restless/trial.ts";
export { changingThreads as threads } from "./threads.ts";
export { repairingProjects as turn } from "./turn.ts";
