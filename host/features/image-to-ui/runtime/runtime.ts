/*
 * Puts the generator's parts together behind one flat object. A single `RuntimePreparation`
 * installs and checks the runtime, and the job runner and the capabilities are given that same
 * instance, so they work from one shared state. The real Python check and worker are defaults that
 * the options can replace.
 */
import type { ImageToUiGenerationCapabilities } from "../../../../shared/image-to-ui/operations.ts";
import { readGenerationCapabilities } from "../models/capabilities.ts";
import { createImageToUiJobRunner, type ImageToUiJobRunner, type JobRunnerOptions } from "../models/run-job.ts";
import type { ImageToUiRuntimeState } from "../models/runtime-port.ts";
import { checkImageToUiPython } from "../worker/check.ts";
import { runImageToUiPython } from "../worker/run-job.ts";
import { type ImageToUiPreparationOptions, RuntimePreparation } from "./prepare.ts";

/**
 * The job runner's `runtime` is left out because the factory supplies it; `check` and `run` come
 * back as optional.
 */
export interface ImageToUiRuntimeOptions
  extends Omit<ImageToUiPreparationOptions, "check">,
    Omit<JobRunnerOptions, "runtime" | "runWorker"> {
  /** In place of the real worker. */
  check?: ImageToUiPreparationOptions["check"];
  run?: JobRunnerOptions["runWorker"];
}

/** What the operations use of the generator. */
export interface ImageToUiRuntime
  extends Pick<ImageToUiRuntimeState, "install" | "prepareStartup">,
    ImageToUiJobRunner {
  capabilities(): Promise<ImageToUiGenerationCapabilities>;
  /** There is no connection to set up: the account's is used. */
  configure(): Promise<false>;
}

export function createImageToUiRuntime(options: ImageToUiRuntimeOptions): ImageToUiRuntime {
  const { check = checkImageToUiPython, run: runWorker = runImageToUiPython } = options;
  // `check` has to follow the spread: an `options.check` that is present but undefined would
  // otherwise overwrite the default.
  const runtime = new RuntimePreparation({ ...options, check });
  return {
    install: runtime.install,
    prepareStartup: runtime.prepareStartup,
    // Asked anew at each call, since an installation can change the answer.
    capabilities: () => readGenerationCapabilities(runtime, options.account),
    configure: async () => false,
    ...createImageToUiJobRunner({ ...options, runtime, runWorker }),
  };
}
