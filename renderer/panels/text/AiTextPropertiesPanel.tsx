/*
 * Lets the user write a prompt, choose a chat model and a skill, and then put the resulting text
 * to use. The settings live in the node's `data` and change through `onUpdate`; the local state
 * here only says which dialog is open. `SkillChoice` stores a bare id and finds the skill for it
 * in the loaded catalogue. `TextResult` appears once there is a text, and offers it as a download,
 * as a new storyboard node or as a document of the project.
 */
import { FilePenLine, Plus, TableProperties } from 'lucide-react';
import { useState } from 'react';
import { missingInput } from '../../../common/canvas';
import { resolveAvailableSkillId } from '../../../common/skills';
import { parseStoryboardTable } from '../../../common/storyboard';
import { SkillPill } from '../../chat';
import { ResultDownloadButton } from '../../editors';
import { useTranslation } from '../../language';
import { SkillSelectorModal } from '../../skills';
import { loadSkillCatalog, useCanvasStore, useLoaded } from '../../stores';
import { Button, MarkdownView } from '../../widgets';
import { ModelSetting, PromptField, Setting, Settings, usePrompt } from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { WriteDocumentModal } from './WriteDocumentModal';
import './AiTextPropertiesPanel.css';

/** Makes a text from a prompt, with one skill at most. */
export function AiTextPropertiesPanel(props: NodePanelProps<'aiText'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiText.${key}`);
  const prompt = usePrompt(data.prompt, (prompt) => onUpdate({ prompt }));
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={data.resultText && <TextResult {...props} />}
      opensWithResult
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !missingInput('aiText', data),
        hint: text('emptyPrompt'),
      }}
    >
      <PromptField
        nodeId={nodeId}
        label={text('prompt')}
        placeholder={text('promptPlaceholder')}
        prompt={prompt}
      />
      <Settings>
        <ModelSetting type="chat" model={data.model} onUpdate={onUpdate} label={text('model')} />
        <Setting label={text('skill')}>
          <SkillChoice skillId={data.skillId} onChange={(skillId) => onUpdate({ skillId })} />
        </Setting>
      </Settings>
    </GenerationPanel>
  );
}

function SkillChoice({ skillId, onChange }: { skillId: string; onChange: (skillId: string) => void }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const catalog = useLoaded('skills', () => loadSkillCatalog({ fresh: true }));
  // Until the catalogue is ready the list is empty: no pill is shown, although the node keeps its
  // `skillId`, and the dialog has nothing to offer.
  const skills = catalog.state === 'ready' ? catalog.value : [];
  const ids = skills.map(({ id }) => id);
  // Looks for the id that `resolveAvailableSkillId` gives for the stored one, so the pill and the
  // mark in the dialog follow the resolved skill. The stored id itself stays as it is until the
  // user picks or removes a skill. An empty id means no skill and skips the search.
  const active = skillId ? skills.find(({ id }) => id === resolveAvailableSkillId(skillId, ids)) : undefined;
  return (
    <div className="skill-choice">
      {active && <SkillPill skill={active} onRemove={() => onChange('')} />}
      <Button onClick={() => setOpen(true)}>
        <Plus size={16} />
        {t('canvas.aiText.addSkill')}
      </Button>
      {isOpen && (
        <SkillSelectorModal
          skills={skills}
          activeSkillIds={new Set(active ? [active.id] : [])}
          onClose={() => setOpen(false)}
          onSelect={({ id }) => {
            // The new id takes the place of the old one, which is what keeps the node at a single
            // skill.
            onChange(id);
            setOpen(false);
          }}
        />
      )}
    </div>
  );
}

/**
 * The text is parsed for a storyboard only when the button is pressed, not at each render. The new
 * node gets this one as its parent, and the translated title if the label is empty.
 */
function TextResult({ nodeId, data }: Pick<NodePanelProps<'aiText'>, 'nodeId' | 'data'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiText.${key}`);
  // A `label` of nothing but spaces still gives a usable file name, `result.md`.
  const { resultText, label } = data;
  // The dialog is mounted only while this is true, so each opening starts without an earlier
  // choice, question or failure.
  const [isWriting, setWriting] = useState(false);
  /** From the first table of the text; without one it starts empty. */
  const addStoryboard = () =>
    useCanvasStore.getState().addNode({
      kind: 'storyboard',
      parentId: nodeId,
      data: { label: label || t('canvas.storyboard.title'), ...parseStoryboardTable(resultText) },
    });
  return (
    <>
      <div className="ai-text-panel__result">
        <MarkdownView content={resultText} />
      </div>
      <div className="ai-text-panel__uses">
        <ResultDownloadButton
          textContent={resultText}
          fileName={`${label.trim() || 'result'}.md`}
          title={text('downloadText')}
        />
        <Button title={text('generateStoryboardHint')} onClick={addStoryboard}>
          <TableProperties size={16} />
          {text('generateStoryboard')}
        </Button>
        <Button onClick={() => setWriting(true)}>
          <FilePenLine size={16} />
          {text('writeDocument')}
        </Button>
      </div>
      {isWriting && <WriteDocumentModal content={resultText} onClose={() => setWriting(false)} />}
    </>
  );
}
