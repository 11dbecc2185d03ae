export * from "./projects/operations.ts";
