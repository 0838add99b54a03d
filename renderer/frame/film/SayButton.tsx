import { useNavigate } from 'react-router';
import { projectRoutes, sayInChat } from '../../stores';
import { Button } from '../../widgets';

interface SayButtonProps {
  projectId: string;
  /** What stands on it, and is said. */
  words: string;
  tone?: 'plain' | 'primary';
}

/** Has the agents do what stands on it: its words go into the talk, which shows then. */
export function SayButton({ projectId, words, tone }: SayButtonProps) {
  const navigate = useNavigate();
  return (
    <Button
      tone={tone}
      onClick={() => {
        sayInChat(words);
        void navigate(projectRoutes.overview(projectId));
      }}
    >
      {words}
    </Button>
  );
}
