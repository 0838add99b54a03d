/*
 * Gives each effect category the translation key of its label; the `Record` type demands a key for
 * every category.
 */
import type { EffectPackCategory } from '../../../../common/compositions';

export const EFFECT_CATEGORY_LABEL_KEYS: Record<EffectPackCategory, string> = {
  caption: 'editingLibrary.effects.categoryCaption',
  transition: 'editingLibrary.effects.categoryTransition',
  motion: 'editingLibrary.effects.categoryMotion',
};
