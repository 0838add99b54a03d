import { Plus } from 'lucide-react';
import { useState } from 'react';
import { explainRefusal } from '../../../stores';
import { Button, Input } from '../../../widgets';

interface AddToCastProps {
  placeholder: string;
  label: string;
  /** When it fails, the name stays, and the reason stands beside it. */
  onAdd: (name: string) => Promise<void>;
}

/** A name, and the press that adds who or what bears it. */
export function AddToCast({ placeholder, label, onAdd }: AddToCastProps) {
  const [name, setName] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [refusal, setRefusal] = useState<string>();
  const isReady = name.trim() !== '' && !isBusy;

  async function add(): Promise<void> {
    if (!isReady) return;
    setBusy(true);
    setRefusal(undefined);
    try {
      await onAdd(name.trim());
      // What was typed meanwhile is the next one.
      setName((now) => (now === name ? '' : now));
    } catch (error) {
      setRefusal(explainRefusal(error));
    }
    setBusy(false);
  }

  return (
    <form
      className="series-page__add"
      onSubmit={(event) => {
        event.preventDefault();
        void add();
      }}
    >
      {refusal && (
        <span className="editor-page__error" role="alert" title={refusal}>
          {refusal}
        </span>
      )}
      <Input
        className="tl-input--bar"
        aria-label={placeholder}
        placeholder={placeholder}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <Button type="submit" disabled={!isReady}>
        <Plus size={16} />
        {label}
      </Button>
    </form>
  );
}
