import { create } from 'zustand';
import type { NoticeTone } from './ToneIcon';

export interface Toast {
  id: number;
  message: string;
  tone: NoticeTone;
  action?: { label: string; onClick: () => void };
}

interface ToastStore {
  toasts: Toast[];
  /**
   * Shows a notice at the bottom right for `duration` ms (5 s when none is given). With `Infinity` it stays until the user
   * closes it.
   * `tone` says how it is meant; most notices tell of something that went wrong, and so does one without it.
   */
  addToast(toast: { message: string; tone?: NoticeTone; action?: Toast['action']; duration?: number }): void;
  removeToast(id: number): void;
}

let lastId = 0;

export const useToastStore = create<ToastStore>((set, get) => ({
  toasts: [],
  addToast({ message, tone = 'danger', action, duration = 5000 }) {
    lastId += 1;
    const id = lastId;
    // The same words twice at once tell nothing new.
    const others = get().toasts.filter((toast) => toast.message !== message);
    set({ toasts: [...others, { id, message, tone, action }] });
    if (Number.isFinite(duration)) setTimeout(() => get().removeToast(id), duration);
  },
  removeToast: (id) => set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),
}));
