/** What a test of a provider or of the web relay found. */
export interface ConnectionTestResult {
  ok: boolean;
  /** Present when a response arrived, whatever it said. */
  statusCode?: number;
  latencyMs: number;
  /** "timeout", "network" or what the failure says; present when no response arrived. */
  error?: string;
  /** Why a response with a good status is none of a model server, or why none was asked for. */
  mistaken?: "web_page" | "no_model_server" | "untrusted";
}
