export const QUORVEL_IMAGE_SLOT_COUNT = 8;
/** How many pictures the remote workflow takes. */
export const QUORVEL_MAX_REFERENCE_IMAGES = 5;

/** The filled slots first. Prompts name pictures by slot, so the user is told when one moves. */
export function compactImageSlots<Slot>(slots: readonly (Slot | null)[]): (Slot | null)[] {
  const filled = slots.filter((slot) => slot !== null);
  return Array.from({ length: QUORVEL_IMAGE_SLOT_COUNT }, (_, index) => filled[index] ?? null);
}

export function hasNoImageSlotGaps(slots: readonly unknown[]): boolean {
  const firstEmpty = slots.findIndex((slot) => !slot);
  const isDense = firstEmpty < 0 || slots.slice(firstEmpty).every((slot) => !slot);
  return slots.length === QUORVEL_IMAGE_SLOT_COUNT && isDense;
}
