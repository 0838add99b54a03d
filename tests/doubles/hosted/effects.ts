/*
 * Builds the rows of the caption effect catalog from a short list of effects. An entry holds just
 * what sets it apart; effectTable puts its pieces into full HTML, CSS and GSAP templates and gives
 * the remaining columns the same plain values. The {{text}}, {{caption_id}} and {{start}} marks
 * stay in the templates for whoever renders them. Ids and sort order come from the position in the
 * list, so a new effect belongs at the end if the existing ids are to stay.
 */
import { soundId } from './sounds';

interface Effect {
  name: string;
  /**
   * Stands in for WORD when an effect needs other markup. It has to keep an element of the class
   * ep-word, which the style and the animations select.
   */
  html?: string;
  /** Of the word. */
  css: string;
  /** What the word comes from, as GSAP has it; or code of its own. */
  from: string;
  /** What it goes to at its end. */
  to?: string;
  /**
   * A name that soundId turns into the id for sfx_id; without one the column is null.
   */
  sound?: string;
  font?: { fontId: string; weight: number };
  /**
   * The default of the color parameter. Without it param_schema is empty and the effect declares
   * no parameter.
   */
  color?: string;
}

const WORD = '<b class="ep-word">{{text}}</b>';

/**
 * The key is the slug and also part of the CSS class, as in .effect-pack-pop. An entrance animates
 * from the given values to the state that the CSS describes, so wipe and marker need their end
 * state in css.
 */
const EFFECTS: Record<string, Effect> = {
  pop: { name: '弹出', css: '', from: '{ scale: 0, duration: 0.4, ease: "back.out(2)" }', sound: '嗖' },
  'slide-up': {
    name: '上滑',
    css: '',
    from: '{ y: 80, opacity: 0, duration: 0.4 }',
    to: '{ y: -80, opacity: 0 }',
  },
  stamp: {
    name: '盖章',
    css: 'border: 8px solid; padding: 0.1em 0.3em; rotate: -6deg;',
    from: '{ scale: 3, opacity: 0, duration: 0.25, ease: "power3.in" }',
    sound: '重击',
    color: '#FF3B30',
  },
  marker: {
    name: '荧光笔',
    css: 'color: #111; background: linear-gradient(var(--ep-color), var(--ep-color)) no-repeat; background-size: 100% 100%;',
    from: '{ backgroundSize: "0% 100%", duration: 0.6 }',
    color: '#FFE600',
  },
  neon: {
    name: '霓虹',
    css: 'text-shadow: 0 0 24px var(--ep-color);',
    from: '{ opacity: 0, duration: 0.1, repeat: 3 }',
    color: '#00F0FF',
  },
  wipe: {
    name: '擦入',
    css: 'clip-path: inset(0);',
    from: '{ clipPath: "inset(0 100% 0 0)", duration: 0.5 }',
  },
  flip: { name: '翻转', css: '', from: '{ rotationX: 90, duration: 0.5 }' },
  zoom: { name: '推近', css: '', from: '{ scale: 0.6, duration: 1.2, ease: "none" }' },
  // Shows its text twice.
  echo: {
    name: '重影',
    html: `${WORD}<b class="ep-word ep-shade">{{text}}</b>`,
    css: '',
    from: '{ x: -60, opacity: 0, duration: 0.4, stagger: 0.1 }',
  },
  // Adds words of its own.
  breaking: {
    name: '快讯',
    html: `<i class="ep-label">快讯</i>${WORD}`,
    css: 'background: #c00; padding: 0 0.3em;',
    from: '{ x: 200, opacity: 0, duration: 0.3 }',
    sound: '消息提示',
  },
  // Several statements, and names that the film may have too.
  shake: {
    name: '抖动',
    css: '',
    from: `const word = "#{{caption_id}} .ep-word";
for (let step = 0; step < 6; step++) {
  tl.to(word, { x: step % 2 ? 12 : -12, duration: 0.05 }, {{start}} + step * 0.05);
}
tl.to(word, { x: 0, duration: 0.05 }, {{start}} + 0.3)`,
  },
  pixel: {
    name: '像素',
    css: 'font-family: "Press Start 2P";',
    from: '{ opacity: 0, duration: 0.3, ease: "steps(3)" }',
    font: { fontId: 'press-start-2p', weight: 400 },
  },
};

/** The table of the effects for captions. */
export function effectTable() {
  return Object.entries(EFFECTS).map(([slug, effect], index) => {
    // The quotes belong to the value: it is put into the generated script as a string literal.
    const word = '"#{{caption_id}} .ep-word"';
    // The exit lasts 0.3 seconds and ends with the caption: with a start of 2 and a duration of 3
    // it begins at 4.7 and is over at 5. The duration is read from the element when the script
    // runs.
    const end = '{{start}} + Number(document.getElementById("{{caption_id}}").dataset.duration) - 0.3';
    // An effect's own CSS comes last in the rule, so it can override the common part, as marker
    // does with its color. In the exit, the duration follows the spread for the same reason and
    // wins over one given in the effect.
    return {
      id: `ef0ec700-0000-4000-8000-${String(index + 1).padStart(12, '0')}`,
      slug,
      name: effect.name,
      category: 'caption',
      tags: [],
      scene_tags: [],
      emotion_tags: [],
      html_template: effect.html ?? WORD,
      css_template: `.effect-pack-${slug} .ep-word { display: inline-block; font-size: var(--ep-size); color: var(--ep-color); ${effect.css} }`,
      // Without a semicolon, as people write it.
      gsap_entrance: effect.from.startsWith('{')
        ? `tl.from(${word}, ${effect.from}, {{start}})`
        : effect.from,
      gsap_exit: effect.to ? `tl.to(${word}, { ...${effect.to}, duration: 0.3 }, ${end});` : '',
      duration_hint_sec: 2,
      font_specs: effect.font ? [effect.font] : [],
      sfx_id: effect.sound ? soundId(effect.sound) : null,
      param_schema: effect.color ? { color: { type: 'color', default: effect.color } } : {},
      preview_config: null,
      advanced_override: false,
      enabled: true,
      sort_order: index,
      updated_at: '2026-01-02T03:04:05Z',
    };
  });
}
