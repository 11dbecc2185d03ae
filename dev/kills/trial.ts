import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ModelReply, ModelRequest } from "../gateway/model-call.ts";
import { type StandInGatewayOptions, startStandInGateway } from "../gateway/stand-in-gateway.ts";
import { HostKilled, type KillableHost, startKillableHost } from "./killable-host.ts";

/** Work that goes on over many lives of a host, and throws when the host has broken a promise. */
export interface Scenario extends Pick<StandInGatewayOptions, "features"> {
  reply(request: ModelRequest): ModelReply;
  /** Checks what a host that has just started holds. */
  checkStart(host: KillableHost): Promise<void>;
  /** Works until the host is killed. */
  work(host: KillableHost): Promise<never>;
  /** Brings what has begun to its end, and checks it. */
  finish(host: KillableHost): Promise<void>;
}

/** `reach` tells the trial of each step that a kill can be tied to. */
export type CreateScenario = (folder: string, reach: (step: string) => void) => Scenario;

/** Milliseconds after the work goes on, or the name of a step. */
export type Moment = number | string;

/** Of the moments that are given as a time: a quit leaves other things behind than a kill. */
const shareOfQuits = 0.2;

/** What `trials.ts` lists. */
export interface Trial {
  create: CreateScenario;
  /** How often `npm run kills` kills, each time within so many milliseconds after the work goes on. */
  kills: number;
  withinMs: number;
  /** The runs of `npm test`, each as the steps at which it is killed. */
  fixedMoments: readonly (readonly string[])[];
  gateway?: Pick<StandInGatewayOptions, "models">;
}

/** Kills a host at each of the moments and starts it again. A trial that fails leaves its folder to be looked at. */
export async function runTrial(trial: Trial, moments: readonly Moment[]): Promise<void> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-kills-")));
  let onStep = (_step: string) => {};
  const scenario = trial.create(folder, (step) => onStep(step));
  const gateway = await startStandInGateway({
    ...trial.gateway,
    features: scenario.features,
    partner: scenario.reply,
    pauseMs: 2,
  });

  async function live(use: (host: KillableHost) => Promise<void>): Promise<void> {
    const host = await startKillableHost(folder, gateway.origin);
    try {
      await scenario.checkStart(host);
      await use(host);
    } catch (error) {
      if (!(error instanceof HostKilled)) throw new Error(`The trial in ${folder} failed.`, { cause: error });
    } finally {
      onStep = () => {};
      await host.kill();
    }
  }

  try {
    for (const moment of moments) {
      await live((host) => {
        if (typeof moment === "number") setTimeout(Math.random() < shareOfQuits ? host.quit : host.kill, moment);
        else onStep = (step) => step === moment && host.kill();
        return scenario.work(host);
      });
    }
    await live(scenario.finish);
  } finally {
    await gateway.close();
  }
  rmSync(folder, { recursive: true, maxRetries: 5 });
}
