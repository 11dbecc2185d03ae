import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { LaterSubjects } from "./unbuilt-subjects.ts";

/** The host as responses, bootstrap data and recovery read it. */
export type ProjectionHost = CorvantaBackendHost & LaterSubjects;
