/**
 * Puts a step's title above one paragraph that introduces it.
 */
export function StepHeading({ title, text }: { title: string; text: string }) {
  return (
    <header className="create-project-wizard__heading">
      <h3>{title}</h3>
      <p>{text}</p>
    </header>
  );
}
