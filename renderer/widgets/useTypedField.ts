import { type ChangeEvent, type KeyboardEvent, useState } from 'react';

interface TypedField<Basis> {
  /** What the field shows when nobody types. */
  shown: string;
  /** What a write is worked out from besides the text: it stays as it was when the typing began. */
  basis: Basis;
  /** Called with every key. */
  onType(text: string, basis: Basis): void;
}

/**
 * For a field whose text is corrected on its way into the node: it keeps what is typed until it is left. Gives the props
 * of an `Input`.
 */
export function useTypedField<Basis>({ shown, basis, onType }: TypedField<Basis>) {
  const [typing, setTyping] = useState<{ text: string; basis: Basis }>();
  const end = () => setTyping(undefined);
  return {
    value: typing?.text ?? shown,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      const before = typing ? typing.basis : basis;
      setTyping({ text: target.value, basis: before });
      onType(target.value, before);
    },
    onBlur: end,
    onKeyDown({ key, nativeEvent }: KeyboardEvent) {
      if (key === 'Enter' && !nativeEvent.isComposing) end();
    },
  };
}
