import { type ReactNode, useState } from 'react';
import { useProjectStore } from '../../stores';
import { MediaTagSearchModal } from '../stock/MediaTagSearchModal';
import { TagHighlightTextarea } from '../stock/TagHighlightTextarea';
import { FormLabel } from './FormLabel';
import type { Prompt } from './usePrompt';

interface PromptFieldProps {
  nodeId: string;
  label: string;
  prompt: Prompt;
  placeholder: string;
  isRequired?: boolean;
  /** At the end of the line over the field. */
  aside?: ReactNode;
  /** As high as its text. */
  autoResize?: boolean;
}

/** A prompt with its label and the sign of its save. A click on a hashtag looks for pictures and films. */
export function PromptField({
  nodeId,
  label,
  prompt,
  placeholder,
  isRequired,
  aside,
  autoResize,
}: PromptFieldProps) {
  const { searchHashtag, hashtagSearch } = useHashtagSearch(nodeId);
  return (
    <section>
      <FormLabel isRequired={isRequired} sign={prompt.sign} aside={aside}>
        {label}
      </FormLabel>
      <TagHighlightTextarea
        value={prompt.typed}
        label={label}
        placeholder={placeholder}
        autoResize={autoResize}
        onChange={prompt.change}
        onHashtagClick={searchHashtag}
      />
      {hashtagSearch}
    </section>
  );
}

/** The search for media that a hashtag opens; draw `hashtagSearch` somewhere. What is found hangs under the node. */
export function useHashtagSearch(nodeId: string) {
  const [keyword, setKeyword] = useState<string>();
  return {
    searchHashtag(found: string): void {
      if (useProjectStore.getState().activeProject) setKeyword(found);
    },
    hashtagSearch: keyword && (
      <MediaTagSearchModal keyword={keyword} parentNodeId={nodeId} onClose={() => setKeyword(undefined)} />
    ),
  };
}
