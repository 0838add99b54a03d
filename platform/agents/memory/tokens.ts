/** Estimated tokens of a text: 1.5 Chinese characters or 4 others make one. */
export function estimateTokens(text: string): number {
  let chinese = 0;
  for (let position = 0; position < text.length; position += 1) {
    const unit = text.charCodeAt(position);
    if (unit < 0x3400) continue;
    if ((unit >= 0x4e00 && unit <= 0x9fff) || unit <= 0x4dbf || (unit >= 0xf900 && unit <= 0xfaff))
      chinese += 1;
  }
  return Math.ceil((text.length - chinese) / 4 + chinese / 1.5);
}
