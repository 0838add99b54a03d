/**
 * Until the film is ready all its clips lie on top of each other. To paint them takes minutes where there are hundreds
 * of large photos. They are not hidden themselves: the animation library would take that for how they are to end.
 */
export function coverPage(): () => void {
  const style = document.createElement('style');
  const still = 'transition: none !important;';
  style.textContent = `html { opacity: 0 !important; ${still} }`;
  document.documentElement.append(style);
  return () => {
    if (!style.isConnected) return;
    // Taken away at once, the page would fade in where it has transitions.
    style.textContent = `html { ${still} }`;
    document.getAnimations();
    style.remove();
  };
}
