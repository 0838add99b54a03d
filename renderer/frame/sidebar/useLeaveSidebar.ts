import { type RefObject, useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { useProjectStore } from '../../stores';
import { useEscape } from '../../widgets';

/** In a narrow window the open sidebar lies over the page: whoever has chosen there, or turns to the page, is done with it. */
export function useLeaveSidebar(sidebar: RefObject<HTMLElement | null>): boolean {
  const isOver = useProjectStore(
    ({ sidebarCollapsed, foldedPanels }) => !sidebarCollapsed && foldedPanels.sidebar !== undefined,
  );
  const { key } = useLocation();
  const lastKey = useRef(key);
  useEscape(() => useProjectStore.getState().toggleSidebar(), isOver);
  useEffect(() => {
    if (lastKey.current === key) return;
    lastKey.current = key;
    if (isOver) useProjectStore.getState().toggleSidebar();
  }, [key, isOver]);
  useEffect(() => {
    if (!isOver) return;
    const press = ({ target }: PointerEvent) => {
      const page = sidebar.current?.nextElementSibling;
      if (page?.contains(target as Node)) useProjectStore.getState().toggleSidebar();
    };
    addEventListener('pointerdown', press);
    return () => removeEventListener('pointerdown', press);
  }, [isOver, sidebar]);
  return isOver;
}
