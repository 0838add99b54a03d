/** Stands where cards of skills will be. */
export function SkillGridSkeleton({ count = 6 }: { count?: number }) {
  return (
    <div className="skill-grid" aria-hidden>
      {Array.from({ length: count }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all are the same
        <div key={at} className="skill-skeleton tl-card">
          <i className="skill-skeleton__sign" />
          <i className="skill-skeleton__title" />
          <i />
          <i className="skill-skeleton__meta" />
        </div>
      ))}
    </div>
  );
}
