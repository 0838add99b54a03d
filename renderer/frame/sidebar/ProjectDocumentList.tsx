import { ChevronRight, FileText, FolderOpen, Plus, RefreshCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesProject, resolveRoutableEpisodeId } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  BASIC_INFO_PATH,
  fileBaseName,
  formatDocumentTime,
  getDocumentDisplayName,
  getProjectTypeLabelKey,
  isRoomClosed,
  lastModifiedTooltip,
  textKey,
  useProjectStore,
  useUnsavedTexts,
} from '../../stores';
import { ContextMenu, IconButton, Menu, type MenuEntry, useToastStore } from '../../widgets';
import {
  createProjectDocument,
  documentOrderRank,
  openJsonDocument,
  openMarkdownDocument,
  showFile,
} from '../documentFiles';
import { RoomButton } from '../RoomButton';
import { useProjectDocuments } from './useProjectDocuments';
import './ProjectDocumentList.css';

/** The planning documents a user may begin by hand. */
const OUTPUT_DOCUMENTS = [
  ['topic.md', 'documents.artifact.topic'],
  ['research.md', 'documents.artifact.research'],
  ['script.md', 'documents.artifact.script'],
  ['storyboard.md', 'documents.artifact.storyboard'],
  ['assets-prompts.md', 'documents.artifact.assetsPrompts'],
  ['assets.md', 'documents.artifact.assets'],
  ['video-synthesis.md', 'documents.artifact.videoSynthesis'],
  ['publish.md', 'documents.artifact.publish'],
] as const;

const BREAKDOWN_REPORT = 'vudezi-report.md';

/** What the project is built on and what its stages have written. */
export function ProjectDocumentList() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  if (!project) return null;
  return isCollapsed ? (
    <IconButton
      label={t('documents.title')}
      className="sidebar-row"
      onClick={() => useProjectStore.getState().toggleSidebar()}
    >
      <FileText size={15} />
    </IconButton>
  ) : (
    <Documents key={project.id} project={project} />
  );
}

function Documents({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  const isPointedAt = useProjectStore((state) => state.guideHighlight === 'left');
  const documents = useProjectDocuments(project, isOpen);
  const isSeries = isSeriesProject(project);

  async function openFolder() {
    const episodeId = isSeries ? resolveRoutableEpisodeId(project) : undefined;
    const folder = { path: '', projectId: project.id, episodeId, reveal: true };
    const answer = await appBridge.file.open(folder).catch(() => undefined);
    if (!answer?.success) {
      useToastStore.getState().addToast({ message: answer?.error || t('common.error') });
    }
  }

  return (
    <section className="project-documents" data-highlight={isPointedAt || undefined}>
      <header className="project-documents__head">
        <button
          type="button"
          className="sidebar-row"
          aria-expanded={isOpen}
          onClick={() => setOpen((open) => !open)}
        >
          <ChevronRight size={14} className="sidebar-row__chevron" />
          <span className="sidebar-row__name">{t('documents.title')}</span>
        </button>
        <IconButton
          label={t('documents.refresh')}
          aria-busy={documents.isLoading}
          onClick={() => void documents.reload()}
        >
          <RefreshCw size={13} />
        </IconButton>
        <IconButton label={t('documents.openFolder')} onClick={() => void openFolder()}>
          <FolderOpen size={14} />
        </IconButton>
      </header>
      {isOpen && (
        <div className="project-documents__body">
          {documents.error ? (
            <p className="project-documents__note" role="alert">
              {documents.error}
            </p>
          ) : (
            <>
              <Specs project={project} timestamps={documents.fileTimestamps} />
              {project.projectType === 'viral-replicate' && (
                <Breakdown project={project} timestamps={documents.fileTimestamps} />
              )}
              {!isSeries && <Outputs project={project} {...documents} />}
            </>
          )}
        </div>
      )}
    </section>
  );
}

interface GroupProps {
  project: ProjectRecord;
  timestamps: Record<string, string>;
}

function Specs({ project, timestamps }: GroupProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const typeKey = getProjectTypeLabelKey(project.projectType);
  const basicInfo = t('documents.spec.basicInfo');
  const visualSpec = t('documents.spec.visualSpec');
  return (
    <Group title={t('documents.group.specs')}>
      <DocumentRow
        path={BASIC_INFO_PATH}
        name={basicInfo}
        hint={project.topic}
        aside={typeKey && t(typeKey)}
        onOpen={() => {
          const file = { path: BASIC_INFO_PATH, name: basicInfo, kind: 'project-config' };
          showFile(project.id, { ...file, content: '', savedContent: '' }, navigate);
        }}
      />
      <FileRow
        project={project}
        path="visual-spec.json"
        name={visualSpec}
        time={timestamps['visual-spec.json']}
      />
    </Group>
  );
}

function Breakdown({ project, timestamps }: GroupProps) {
  const { t } = useTranslation();
  const files = [
    ['vudezi-brief.json', t('documents.vudezi.brief')],
    [BREAKDOWN_REPORT, t('documents.vudezi.fullReport')],
  ] as const;
  return (
    <Group title={t('documents.group.vudeziReport')}>
      {files.map(([path, name]) => (
        <FileRow key={path} project={project} path={path} name={name} time={timestamps[path]} />
      ))}
    </Group>
  );
}

type OutputsProps = { project: ProjectRecord } & ReturnType<typeof useProjectDocuments>;

function Outputs({ project, documents, titles, isLoading, reload }: OutputsProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const rows = documents
    .filter(({ relativePath }) => relativePath !== BREAKDOWN_REPORT)
    .map((document) => {
      const frontmatterTitle = titles[document.relativePath]?.title;
      const displayName = getDocumentDisplayName({ ...document, frontmatterTitle, translate: t });
      return { ...document, displayName, rank: documentOrderRank({ ...document, displayName }) };
    })
    .sort(
      (a, b) =>
        a.rank - b.rank ||
        compareNames(a.displayName, b.displayName) ||
        compareNames(a.relativePath, b.relativePath),
    );

  async function create(relativePath: string, title: string) {
    const document = { projectId: project.id, relativePath, displayName: title, navigate };
    const { created, error } = await createProjectDocument({ ...document, header: { title } });
    if (error) useToastStore.getState().addToast({ message: error });
    if (!created) return;
    await reload();
    await openMarkdownDocument(document);
  }

  const taken = new Set(rows.map(({ relativePath }) => fileBaseName(relativePath).toLowerCase()));
  const entries: MenuEntry[] = [
    { heading: t('documents.contextMenu.createOutput') },
    'separator',
    ...OUTPUT_DOCUMENTS.map(([path, labelKey]) => ({
      label: t(labelKey),
      disabled: taken.has(path) || isRoomClosed('file'),
      hint: taken.has(path) ? t('documents.contextMenu.alreadyExists') : undefined,
      onSelect: () => void create(path, t(labelKey)),
    })),
  ];

  return (
    <ContextMenu entries={entries}>
      <div>
        <Group
          title={t('documents.group.outputs')}
          action={
            <Menu
              align="end"
              entries={entries}
              trigger={
                <IconButton label={t('documents.contextMenu.createOutput')}>
                  <Plus size={13} />
                </IconButton>
              }
            />
          }
        >
          {rows.map(({ relativePath, displayName, updatedAt }) => (
            <FileRow
              key={relativePath}
              project={project}
              path={relativePath}
              name={displayName}
              time={updatedAt}
            />
          ))}
          {rows.length === 0 && (isLoading ? <Placeholders /> : <Empty />)}
        </Group>
      </div>
    </ContextMenu>
  );
}

const compareNames = new Intl.Collator('zh-CN').compare;

function Empty() {
  const { t } = useTranslation();
  return <p className="project-documents__note">{t('documents.empty')}</p>;
}

function Placeholders() {
  const { t } = useTranslation();
  return (
    <div role="status" aria-label={t('documents.loading')}>
      {[62, 48, 70, 54, 40, 58].map((width) => (
        <span key={width} className="project-documents__placeholder" style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}

function Group({ title, action, children }: { title: string; action?: ReactNode; children: ReactNode }) {
  return (
    <div className="project-documents__group">
      <div className="project-documents__title">
        <h3>{title}</h3>
        {action}
      </div>
      {children}
    </div>
  );
}

/** A document that a click reads and opens. */
function FileRow(props: { project: ProjectRecord; path: string; name: string; time?: string }) {
  const { project, path, name, time } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  async function open() {
    const openDocument = path.endsWith('.json') ? openJsonDocument : openMarkdownDocument;
    const document = { projectId: project.id, relativePath: path, displayName: name, navigate };
    if (!(await openDocument(document))) {
      useToastStore.getState().addToast({ message: t('common.loadFailed') });
    }
  }
  return (
    <DocumentRow
      path={path}
      name={name}
      hint={lastModifiedTooltip(path, time)}
      aside={time && formatDocumentTime(time)}
      onOpen={() => void open()}
    />
  );
}

interface DocumentRowProps {
  path: string;
  name: string;
  hint: string;
  aside?: string;
  onOpen: () => void;
}

function DocumentRow({ path, name, hint, aside, onOpen }: DocumentRowProps) {
  const { t } = useTranslation();
  const isOpened = useProjectStore(({ openedFile }) => openedFile?.path === path && !openedFile.episodeId);
  const projectId = useProjectStore(({ activeProject }) => activeProject?.id ?? '');
  const isUnsaved = useUnsavedTexts(({ keys }) => keys.includes(textKey({ projectId, path })));
  return (
    <RoomButton
      room="file"
      label={name}
      showsLabel
      hint={hint}
      className="sidebar-row sidebar-row--document"
      aria-current={isOpened || undefined}
      onClick={onOpen}
    >
      <span className="sidebar-row__name">{name}</span>
      {isUnsaved && <i className="tl-unsaved" role="img" aria-label={t('fileEditor.unsavedChanges')} />}
      {aside && <span className="sidebar-row__aside">{aside}</span>}
    </RoomButton>
  );
}
