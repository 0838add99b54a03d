import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { startStudio } from './startStudio';
