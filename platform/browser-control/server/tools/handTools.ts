/*
 * Defines the tools that act on a page: one presses an element, the other fills a field. Both run
 * a function in the studio's tab with the caller's selector and wrap its result in an object,
 * which defineTool writes as JSON.
 */
import { z } from 'zod';
import { clickElement } from '../page/clickElement';
import { fillInput } from '../page/fillInput';
import { type BrowserTool, defineTool } from './BrowserTool';

const selector = z.string().describe('CSS selector');

const click = defineTool({
  name: 'click_element',
  description: 'Presses an element of the page. Where that opens a new page, the other tools go on there.',
  input: z.object({ selector }),
  async run({ selector }, { tab }) {
    const pressed = await tab.runWith({ followsPopups: true }, clickElement, selector);
    // A page that is just changing has no address yet.
    const url = await tab.run(() => location.href).catch(() => undefined);
    // Where the address could not be read, url is undefined and drops out of the JSON, leaving
    // only pressed.
    return { pressed, url };
  },
});

const fill = defineTool({
  name: 'fill_input',
  description: 'Replaces what stands in a field of the page, or chooses an entry of its list.',
  input: z.object({ selector, value: z.string() }),
  async run({ selector, value }, { tab }) {
    return { filled: await tab.run(fillInput, selector, value) };
  },
});

export const handTools: BrowserTool[] = [click, fill];
