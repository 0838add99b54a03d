/**
 * A name in a refusal, with or without marks around it. Each part has its limit: a service may send megabytes of blanks, and
 * without one every way to share them out would be tried.
 */
const NAME = String.raw`[\s:'"\`“”‘’「」]{0,9}[\w./:@-]{0,200}[\s'"\`“”‘’「」]{0,9}`;
const UNKNOWN = new RegExp(
  [
    String.raw`\bmodel[ _-]?(?:is |was )?not[ _-]?found\b`,
    String.raw`\bmodels?\b${NAME}(?:does not exist|doesn't exist|(?:is |was )?not found)`,
    String.raw`\b(?:unknown|no such) model\b`,
    String.raw`\bnot a valid model(?: id| name)?\b`,
    `模型${NAME}不存在|不存在的?模型`,
  ].join('|'),
  'i',
);
/** Said for good, and also while the only channel of a model is down. */
const NO_CHANNEL = /\bno (?:available )?channels?\b|(?:无|没有)可用的?渠道/i;

/**
 * Whether a service refuses a request because it does not know the model, by its words and its code for the fault:
 * "perhaps" where only its list of models can tell.
 */
export function saysModelIsUnknown(words: string): boolean | 'perhaps' {
  // Gateways name the same code for it.
  return NO_CHANNEL.test(words) ? 'perhaps' : UNKNOWN.test(words);
}
