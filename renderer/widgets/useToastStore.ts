import { create } from 'zustand';

export interface Toast {
  id: number;
  message: string;
  action?: { label: string; onClick: () => void };
}

interface ToastStore {
  toasts: Toast[];
  /** Shows a notice at the bottom right for `duration` ms (5 s when none is given). */
  addToast(toast: { message: string; action?: Toast['action']; duration?: number }): void;
  removeToast(id: number): void;
}

let lastId = 0;

export const useToastStore = create<ToastStore>((set, get) => ({
  toasts: [],
  addToast({ message, action, duration = 5000 }) {
    lastId += 1;
    const id = lastId;
    // The same words twice at once tell nothing new.
    const others = get().toasts.filter((toast) => toast.message !== message);
    set({ toasts: [...others, { id, message, action }] });
    setTimeout(() => get().removeToast(id), duration);
  },
  removeToast: (id) => set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),
}));
