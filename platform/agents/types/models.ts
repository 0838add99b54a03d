/** A model behind an OpenAI-compatible gateway: `url` ends in its version ("/v1"), or is empty when no gateway is set up. */
export interface ModelEndpoint {
  id: string;
  url: string;
  apiKey: string;
  /** Answers the present key, with the address it belongs to, when this one is refused: it may have been replaced elsewhere. */
  renewKey?(refused: string): Promise<Pick<ModelEndpoint, 'url' | 'apiKey'>>;
  /** Asked before each request. Brings the endpoint up to date where another one is in use since; answers whether it has. */
  follow?(): Promise<boolean>;
  /**
   * Hears all that a refusal says. Where the gateway does not know the model, takes another one, and answers whether there is
   * one; nothing after any other refusal.
   */
  replaceModel?(words: string): Promise<boolean | undefined>;
}

/** Payload of the event "gateway-wait". */
export interface GatewayWait {
  /** Why: the gateway's own words, or those of the network. */
  message: string;
  /** Until it is asked again. */
  pauseMs: number;
  /** Since the first fault. */
  waitedMs: number;
}
