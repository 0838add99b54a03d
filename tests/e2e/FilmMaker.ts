import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import type { Doubles } from '../doubles';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

/** Where the next step stands. */
const BAR = '.pipeline-bar__summary';

/** A user who makes a film, by the buttons that the screen offers. */
export class FilmMaker {
  studio!: TestProgram;
  window!: TestWindow;
  projectId = '';

  constructor(private readonly doubles: Doubles) {}

  async open(): Promise<void> {
    this.studio = await startStudio(this.doubles);
    this.window = await this.studio.window();
  }

  /** As when the power fails, and the user comes back. */
  async lose(): Promise<void> {
    this.studio.process.kill('SIGKILL');
    await this.studio.waitForExit();
    await this.open();
    await this.window.click('.project-card ::-p-text(灯塔)');
  }

  path(name: string): string {
    return join(this.doubles.home, '.tessaloom', 'projects', this.projectId, name);
  }

  async createProject(): Promise<void> {
    const { window } = this;
    const next = () => window.click('[role="dialog"] .tl-button--primary:enabled');
    await window.click('.project-grid__create, .first-project__create');
    await window.click('[role="dialog"] [role="radio"] ::-p-text(通用)');
    await next();
    await window.waitFor('[role="dialog"] h3 ::-p-text(分集结构)');
    await next();
    await window.page.waitForFunction(() => document.activeElement?.matches('input[maxlength]'));
    await window.page.keyboard.type('灯塔');
    await next();
    await window.page.waitForSelector('[role="dialog"]', { hidden: true });
    await window.waitFor('.composer__text:enabled');
    const listed = await window.evaluate(() => appBridge.project.list());
    this.projectId = listed.success ? listed.data[0]!.id : '';
  }

  async say(text: string): Promise<void> {
    await this.window.type('.composer__text:enabled', text);
    await this.window.click('.composer__send.tl-button--primary:enabled');
  }

  /** Approves a step of the plan, or sends it back with a wish. */
  async judge(file: string, wish?: string): Promise<void> {
    const bar = '.interaction-bar';
    await this.window.waitFor(`${bar} ::-p-text(${file})`);
    if (wish) await this.window.type(`${bar} textarea`, wish);
    await this.window.click(`${bar} button:enabled ::-p-text(${wish ? '要求修改' : '批准'})`);
  }

  async approve(...files: string[]): Promise<void> {
    for (const file of files) await this.judge(file);
  }

  async answer(text: string): Promise<void> {
    await this.window.type('.interaction-bar [placeholder^="输入你的回复"]', text);
    await this.window.click('.interaction-bar button:enabled ::-p-text(回复并继续)');
    await this.window.waitFor('.chat-list ::-p-text(方案摘要), .chat-list ::-p-text(The plan)');
  }

  async generate(): Promise<void> {
    await this.window.click('.canvas-ready button:enabled ::-p-text(开始生成)');
    await this.window.click('.canvas-ready button:enabled ::-p-text(确认开始)');
  }

  /** Until the first cut is there. Media whose orders were lost with the program may be missing. */
  async waitForCut(): Promise<void> {
    await this.window.waitFor('.canvas-ready ::-p-text(影片已剪好)');
  }

  async render(): Promise<void> {
    await this.window.click('.stage-card [aria-label="合成视频"]');
    await this.window.waitFor('[role="dialog"] ::-p-text(检查通过)');
    await this.window.click('[role="dialog"] button:enabled ::-p-text(开始合成)');
    await this.window.page.waitForSelector('[role="dialog"]', { hidden: true });
  }

  /**
   * By the press that the bar offers next, until the film shows the cut. With `fps`, as fast as it can be drawn for a test that
   * looks at few of its frames.
   */
  async renderNext(fps?: number): Promise<void> {
    const { window, projectId } = this;
    await window.click(`${BAR} button ::-p-text(合成视频)`);
    const start = '[role="dialog"] button:enabled ::-p-text(开始合成)';
    if (fps) {
      await window.waitFor(start);
      await window.page.keyboard.press('Escape');
      await window.evaluate((order) => appBridge.zeravuraru.enqueueRender(order), { projectId, fps });
    } else await window.click(start);
    await this.window.waitFor(`${BAR} ::-p-text(成片已完成)`);
  }

  /** Shows a node on the canvas, and its panel. */
  async openNode(label: string): Promise<void> {
    const { page } = this.window;
    await this.window.click('nav button ::-p-text(画布)');
    // The list of all nodes comes when one was chosen, and then none.
    await page.waitForSelector('.react-flow__node');
    if (await page.$('.right-panel[aria-label="AI 助手"]')) {
      await this.window.click('.react-flow__node[data-id$="S01-image"]');
    }
    await page.locator('.react-flow__pane').click({ offset: { x: 400, y: 8 } });
    await this.window.click(`.node-tree__row ::-p-text(${label})`);
  }

  /** Has made what the canvas has changed, by the press that the bar offers next, until it is cut in. */
  async updateNext(): Promise<void> {
    await this.window.click(`${BAR} button ::-p-text(更新素材)`);
    await this.window.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
    await this.window.waitFor(`${BAR} ::-p-text(影片已剪好)`);
  }

  /** Has the media of a new shot laid out, made and cut in, by the presses that the bar offers next. */
  async addShotNext(): Promise<void> {
    await this.window.click(`${BAR} button ::-p-text(添加素材节点)`);
    await this.window.click(`${BAR} button ::-p-text(补齐素材)`);
    await this.window.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
    await this.window.waitFor(`${BAR} ::-p-text(影片已剪好)`);
  }

  /** Has the changes of the canvas cut in, by the press that the bar offers next. */
  async cutNext(): Promise<void> {
    await this.window.click(`${BAR} button ::-p-text(开始剪辑)`);
    await this.window.click('.interaction-bar button:enabled ::-p-text(确认)');
    await this.window.waitFor(`${BAR} ::-p-text(影片已剪好)`);
  }

  /** The finished film. */
  async film(): Promise<string> {
    const film = this.path('exports/final.mp4');
    await expect.poll(() => existsSync(film)).toBe(true);
    return film;
  }
}
