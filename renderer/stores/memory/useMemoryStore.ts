import { create } from 'zustand';
import { type DatabaseArea, databaseArea } from './database';
import { type SpanArea, spanArea } from './spans';
import { type StorageArea, storageArea } from './storage';
import { type ThreadArea, threadArea } from './threads';

export interface MemoryStore extends ThreadArea, DatabaseArea, SpanArea, StorageArea {}

/** What the memory page has loaded. It stays while the window lives, so that a page opened again shows it at once. */
export const useMemoryStore = create<MemoryStore>()((set, get) => ({
  ...threadArea(set, get),
  ...databaseArea(set, get),
  ...spanArea(set, get),
  ...storageArea(set, get),
}));
