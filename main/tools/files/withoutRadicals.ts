/** Radicals that Unicode does not count as the same character. */
const RADICALS =
  '⺁厂⺊卜⺌小⺒巳⺕彐⺗心⺝月⺟母⺠民⺩王⺫目⺮竹⺶羊⻁虎⻄西⻅见⻆角⻉贝⻊足⻋车⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻬齐⻮齿⻰龙⻳龟';

const CHARACTERS = new Map(
  [...RADICALS].flatMap((radical, at, all) => (at % 2 === 0 ? [[radical, all[at + 1]!]] : [])),
);

/**
 * The text with ordinary characters in place of radicals. Fonts draw "⽇" and "日" alike, and many a PDF then names the
 * wrong one: nobody would find the word, and captions would lack the letter.
 */
export function withoutRadicals(text: string): string {
  return text.replace(/[\u2e80-\u2fd5]/g, (sign) => CHARACTERS.get(sign) ?? sign.normalize('NFKC'));
}
