/**
 * Turns a value into a text frame, or into a binary one when it holds byte buffers, and restores
 * it. Encoding replaces what JSON cannot express with marked objects and gathers the buffers
 * behind the text; the marks keep their offsets. Decoding parses the text and walks it only if its
 * first character says that there are marks. The state of a message lives within one call, so a
 * codec can be used for many messages.
 */
export type Frame = string | Uint8Array<ArrayBuffer>;

export interface Codec {
  encode(value: unknown): Frame;
  decode(frame: Frame | ArrayBuffer): unknown;
}

/**
 * Plain data and byte buffers as one WebSocket frame, and back. Unlike bare JSON it keeps keys that are
 * present without a value. Both ends use it, the page as source text: nothing outside the function may
 * be named in it.
 */
export function createCodec(): Codec {
  // An object with this key stands for something that JSON has no word for.
  const KIND = '~kind';
  const MARKED = '1';
  const PLAIN = '0';

  function encode(value: unknown): Frame {
    const buffers: Uint8Array[] = [];
    let size = 0;
    let marked = false;

    const mark = (kind: string, rest?: object) => {
      marked = true;
      return { [KIND]: kind, ...rest };
    };
    // Offsets count from the start of the byte section, not of the frame: after a first buffer of
    // 3 bytes the second gets at 3.
    const bytes = (kind: string, buffer: Uint8Array) => {
      const at = size;
      buffers.push(buffer);
      size += buffer.byteLength;
      return mark(kind, { at, length: buffer.byteLength });
    };
    // Copies only what holds something to mark, so that a large plain answer costs one look at each value.
    const pack = (item: unknown): unknown => {
      switch (typeof item) {
        case 'undefined':
        case 'function':
        case 'symbol':
          return mark('nothing');
        case 'number':
          return Number.isFinite(item) ? item : mark('number', { text: String(item) });
        case 'bigint':
          return mark('bigint', { text: String(item) });
        case 'object':
          break;
        default:
          return item;
      }
      if (item === null) return null;
      if (item instanceof ArrayBuffer) return bytes('buffer', new Uint8Array(item));
      if (ArrayBuffer.isView(item)) {
        // Takes only the part that the view covers: a view of 2 bytes in a buffer of 4 sends 2.
        return bytes('bytes', new Uint8Array(item.buffer, item.byteOffset, item.byteLength));
      }
      if (item instanceof Date) return mark('date', { time: item.getTime() });
      if (Array.isArray(item)) {
        let copy: unknown[] | undefined;
        for (let i = 0; i < item.length; i++) {
          const packed = pack(item[i]);
          // An unchanged item comes back as itself, so identity tells whether anything below it
          // was marked. The first difference makes the copy, and the sent value is never written
          // to.
          if (packed === item[i]) continue;
          copy ??= [...item];
          copy[i] = packed;
        }
        return copy ?? item;
      }
      const record = item as Record<string, unknown>;
      let copy: Record<string, unknown> | undefined;
      for (const key of Object.keys(record)) {
        const packed = pack(record[key]);
        if (packed === record[key]) continue;
        copy ??= { ...record };
        copy[key] = packed;
      }
      // A record that has the mark's key itself is wrapped, or decoding would take it for a mark.
      // So a plain frame never holds that key.
      return Object.hasOwn(record, KIND) ? mark('record', { record: copy ?? record }) : (copy ?? record);
    };

    const packed = pack(value);
    const text = (marked ? MARKED : PLAIN) + JSON.stringify(packed);
    if (buffers.length === 0) return text;
    // Text length, text, bytes.
    const head = new TextEncoder().encode(text);
    // With 38 bytes of text and 2 of data the frame has 44 bytes, and the data starts at 42.
    const frame = new Uint8Array(4 + head.length + size);
    new DataView(frame.buffer).setUint32(0, head.length);
    frame.set(head, 4);
    let at = 4 + head.length;
    for (const buffer of buffers) {
      frame.set(buffer, at);
      at += buffer.byteLength;
    }
    return frame;
  }

  function decode(frame: Frame | ArrayBuffer): unknown {
    let text = '';
    let body = new Uint8Array();
    if (typeof frame === 'string') {
      text = frame;
    } else {
      const all =
        frame instanceof ArrayBuffer
          ? new Uint8Array(frame)
          : new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength);
      // The offset matters where the frame is a view into a larger buffer. Both ends use the
      // DataView default, big-endian.
      const length = new DataView(all.buffer, all.byteOffset).getUint32(0);
      text = new TextDecoder().decode(all.subarray(4, 4 + length));
      body = all.subarray(4 + length);
    }
    const value = JSON.parse(text.slice(1));
    if (text[0] === PLAIN) return value;

    const unpackKeys = (record: Record<string, unknown>) => {
      // Writes into the parsed value itself, which nobody else holds yet. The keys are own ones,
      // so even "__proto__" is a plain assignment.
      for (const key of Object.keys(record)) record[key] = unpack(record[key]);
      return record;
    };
    const unpack = (item: unknown): unknown => {
      if (typeof item !== 'object' || item === null) return item;
      if (Array.isArray(item)) {
        for (let i = 0; i < item.length; i++) item[i] = unpack(item[i]);
        return item;
      }
      const record = item as Record<string, unknown>;
      if (!Object.hasOwn(record, KIND)) return unpackKeys(record);
      const { at, length } = record as { at: number; length: number };
      switch (record[KIND]) {
        case 'number':
          return Number(record.text);
        case 'bigint':
          return BigInt(record.text as string);
        case 'date':
          return new Date(record.time as number);
        case 'bytes':
          // A slice copies, so the result does not share memory with the frame, and its buffer
          // below is exactly as long as the one sent.
          return body.slice(at, at + length);
        case 'buffer':
          return body.slice(at, at + length).buffer;
        case 'record':
          // Unpacks the keys directly: going through unpack would read the wrapped record as a
          // mark again.
          return unpackKeys(record.record as Record<string, unknown>);
        default:
          return undefined;
      }
    };
    return unpack(value);
  }

  return { encode, decode };
}
