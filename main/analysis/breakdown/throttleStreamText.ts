/** Windows need not hear of every letter. */
const FEWEST_NEW_LETTERS = 120;

/** Passes a growing text on when it has grown by a good piece, or by a line. */
export function throttleStreamText(pass: (text: string) => void): (piece: string, text: string) => void {
  let passed = 0;
  return (piece, text) => {
    const grown = text.length - passed;
    // A shorter one begins anew: what was passed on before has proved a thought of the model.
    if (grown >= 0 && grown < FEWEST_NEW_LETTERS && !piece.includes('\n')) return;
    passed = text.length;
    pass(text);
  };
}
