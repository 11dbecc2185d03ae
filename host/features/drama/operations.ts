export * from "./assets/operations.ts";
export * from "./canvas/operations.ts";
export * from "./projects/operations.ts";
