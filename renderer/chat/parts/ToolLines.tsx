/*
 * Draws the faint lines for what an agent did, each a ToolLine whose contents are built on
 * opening. ToolLines gives each skill a line, and sums up research, files and workspace in one
 * line apiece. ToolCallLines shows calls while a reply is written, under the name of their owner:
 * the agent's stage, or else the capability that lists the tool. Those capabilities come through
 * the bridge and are shared by one promise in the module.
 */
import {
  Asterisk,
  BookOpen,
  Check,
  FilePen,
  FileText,
  Folder,
  List,
  type LucideIcon,
  Pause,
  Puzzle,
  Search,
  Wrench,
  X,
} from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { truncateText } from '../../../common/json';
import type { ToolCapability } from '../../../common/skills';
import { useTranslation } from '../../language';
import { skillName } from '../../skills';
import { formatFileSize, stageOfAgent, useChatSessionStore, useProjectStore } from '../../stores';
import { Spinner } from '../../widgets';
import { FileActions } from './FileActions';
import {
  type Activity,
  type FileKind,
  type FileRow,
  summarizeFiles,
  summarizeResearch,
  summarizeWorkspace,
} from './read/activity';
import type { CallState, MessageView, ToolCall } from './read/readMessage';
import { toolTitle } from './read/toolKinds';
import { recordOf } from './read/toolRecords';
import { ToolLine } from './ToolLine';

/** What merely happened: one faint line for all of it. */
export function ToolLines({ view: { skills, research, files, workspace } }: { view: MessageView }) {
  // The words are looked up anew when the language changes.
  useTranslation();
  // Without this an empty wrapper would stand in each message that has no such activity.
  if (skills.length + research.length + files.length + workspace.length === 0) return null;
  return (
    <div className="tool-lines">
      {skills.map((skill, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
        <SkillLine key={at} skill={skill} />
      ))}
      {research.length > 0 && <ActivityLine icon={Search} activity={summarizeResearch(research)} />}
      {files.length > 0 && (
        <ToolLine icon={<FileText size={14} />} label={summarizeFiles(files)}>
          {() => <FileRows files={files} />}
        </ToolLine>
      )}
      {workspace.length > 0 && <ActivityLine icon={Asterisk} activity={summarizeWorkspace(workspace)} />}
    </div>
  );
}

function ActivityLine({ icon: Icon, activity }: { icon: LucideIcon; activity: Activity }) {
  return (
    <ToolLine icon={<Icon size={14} />} label={activity.line}>
      {() => (
        <ul>
          {activity.rows.map(({ text, detail }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
            <li key={at}>
              <span className="tl-one-line" title={text}>
                {text}
              </span>
              {detail && <span className="tl-figures">{detail}</span>}
            </li>
          ))}
        </ul>
      )}
    </ToolLine>
  );
}

const FILE_ICONS: Record<FileKind, LucideIcon> = {
  read: BookOpen,
  write: FileText,
  edit: FilePen,
  list: List,
  other: Folder,
};

/**
 * The size is left out only when it is undefined, so an empty file still shows its zero. Each row
 * brings its own FileActions, which resolves the path when it is opened.
 */
function FileRows({ files }: { files: readonly FileRow[] }) {
  return (
    <ul>
      {files.map(({ kind, path, size }, at) => {
        const Icon = FILE_ICONS[kind];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
          <li key={at}>
            <Icon size={14} />
            <span className="tl-one-line" title={path}>
              {path}
            </span>
            {size !== undefined && <span className="tl-figures">{formatFileSize(size)}</span>}
            <FileActions path={path} isQuiet />
          </li>
        );
      })}
    </ul>
  );
}

/** The longest arguments of a skill that are shown. */
const SKILL_ARGS_LIMIT = 500;

function SkillLine({ skill: { call, state } }: { skill: ToolCall }) {
  const { t } = useTranslation();
  const { name, skillName: olderName, path, query } = recordOf(call);
  const { toolName = '', content } = call;
  // The record's name wins if it is text; otherwise its skillName is tried, and the check below
  // turns away what is not text.
  const id = typeof name === 'string' ? name : olderName;
  // Remains the label when no case below fits, for instance for a skill_read whose path is
  // missing.
  let label = toolName;
  // Anchored at both ends, so it takes "skill" and "load_skill" but leaves "skill_read" to the
  // next branch.
  if (/^(load_)?skill$/.test(toolName) && typeof id === 'string') {
    label = t('chat.skills.loaded', { name: skillName({ id, name: id }) });
  } else if (toolName === 'skill_read' && typeof path === 'string') {
    label = t('chat.skills.readFile', { path });
  } else if (toolName.includes('search') && typeof query === 'string') {
    label = t('chat.skills.searched', { query });
  }
  // A completed skill has no sign; only one that is running, failed or stopped is marked.
  return (
    <ToolLine icon={<Puzzle size={14} />} label={label} state={state !== 'complete' && callSign(state)}>
      {() => (
        <pre>
          {content.length > SKILL_ARGS_LIMIT ? `${content.slice(0, SKILL_ARGS_LIMIT)}…` : content || '{}'}
        </pre>
      )}
    </ToolLine>
  );
}

/** So many of the latest calls have a line of their own. */
const SINGLE_CALLS = 4;
/**
 * The limit given to truncateText for the arguments of a call with its own line.
 */
const ARGS_LIMIT = 2048;

/** While a reply is written: each call in a few words. Of many, the earlier ones share a line. */
export function ToolCallLines({ calls, agentId }: { calls: readonly ToolCall[]; agentId?: string }) {
  const { t } = useTranslation();
  // With an agent the stage names the owner, so the tools are asked for only without one. All
  // hooks stand above the early return, because React needs the same hooks in the same order at
  // each drawing.
  const tools = useToolLooks(calls.length > 0 && !agentId);
  const kind = useProjectStore((state) => state.activeProject?.pipelineKind);
  // While the user is asked something, nobody is at work.
  const isPaused = useChatSessionStore((chat) => chat.interactionGate.active);
  if (calls.length === 0) return null;

  // If the agent has no stage, the tools were not asked for either, so no owner is found and the
  // wrench is drawn.
  const stage = agentId ? stageOfAgent(agentId, kind) : undefined;
  const ownerOf = (toolName: string) =>
    stage ? t(stage.labelKey) : tools.find(({ runtimeIds }) => runtimeIds.includes(toolName))?.name;
  // Five calls all stand alone, since a group of one would save no room. With six, four stand
  // alone and the first two share the line.
  const single = calls.length > SINGLE_CALLS + 1 ? SINGLE_CALLS : calls.length;
  const earlier = calls.slice(0, -single);
  return (
    <div className="tool-lines">
      {earlier.length > 0 && (
        <ToolLine icon={<Wrench size={14} />} label={t('chat.activity.earlier', { count: earlier.length })}>
          {() => (
            <ul>
              {earlier.map(({ call, state }, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
                <li key={at}>
                  <span className="tl-one-line">{toolTitle(call.toolName || 'tool')}</span>
                  {callSign(state)}
                </li>
              ))}
            </ul>
          )}
        </ToolLine>
      )}
      {calls.slice(-single).map(({ call, state }, at) => {
        // An empty name counts as no owner, so the icon below can rely on a first character.
        // Spreading the name splits it by code points, which keeps a surrogate pair together.
        const owner = ownerOf(call.toolName ?? '');
        const title = toolTitle(call.toolName || 'tool');
        // The key is the place among all calls, not among those shown. When a sixth call joins
        // five, the calls at 2 to 4 keep their keys, and lines the reader has opened stay open.
        return (
          <ToolLine
            // biome-ignore lint/suspicious/noArrayIndexKey: in the order of their calls
            key={calls.length - single + at}
            icon={
              owner ? (
                <b className="tool-line__owner">{[...owner][0]!.toUpperCase()}</b>
              ) : (
                <Wrench size={14} />
              )
            }
            label={owner ? `${owner} · ${title}` : title}
            state={callSign(state === 'running' && isPaused ? 'stopped' : state)}
          >
            {() => <pre>{truncateText(call.content || '{}', ARGS_LIMIT)}</pre>}
          </ToolLine>
        );
      })}
    </div>
  );
}

/**
 * The pause sign serves two cases: a call that was stopped, and one still running while the user
 * is asked something, which ToolCallLines passes in as stopped.
 */
export function callSign(state: CallState): ReactNode {
  switch (state) {
    case 'running':
      return <Spinner />;
    case 'complete':
      return <Check size={14} className="call-sign--complete" />;
    case 'error':
      return <X size={14} className="call-sign--error" />;
    case 'stopped':
      return <Pause size={14} />;
  }
}

/**
 * Holds the promise rather than the answer, so a component that mounts while the call is under way
 * waits for it instead of starting another.
 */
let toolLooks: Promise<readonly ToolCapability[]> | undefined;

/** The names under which the user knows the tools. Asked once for the window. */
function useToolLooks(isNeeded: boolean): readonly ToolCapability[] {
  const [tools, setTools] = useState<readonly ToolCapability[]>([]);
  useEffect(() => {
    if (!isNeeded) return;
    // The shared promise cannot be called off, so a component that has gone ignores the answer
    // when it comes.
    let isShown = true;
    // An answer without success becomes an empty list and is kept. Only a rejected call is
    // forgotten below, so that the next component to need the tools asks again.
    toolLooks ??= appBridge.capabilities.list().then((answer) => (answer.success ? answer.data.tools : []));
    toolLooks.then(
      (all) => isShown && setTools(all),
      () => {
        toolLooks = undefined;
      },
    );
    return () => {
      isShown = false;
    };
  }, [isNeeded]);
  return tools;
}
