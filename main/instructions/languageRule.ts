import { mainLanguage } from '../requests';

/** The instructions are Chinese, and the names that the program reads in files English; the user's language is his own. */
export function buildLanguageRule(): string {
  const window = mainLanguage() === 'zh' ? '中文' : 'English';
  return `## 语言

- 用户读到的一切（回复、提问和选项、文件里的正文、台词、字幕、标签）都用用户写字的语言。他的话在他的消息里，或在“用户的原话”一行；还没有他的话时用${window}。他指定了作品的语言时，作品用那种语言。
- 给用户看的中文标题、表头和结束语也换成这种语言；英文的标题、表头、字段名和 id 照原文写：程序按它们读取文件。`;
}
