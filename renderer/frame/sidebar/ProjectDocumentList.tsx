/*
 * Draws the documents section of the sidebar for the open project: a single icon when the sidebar
 * is collapsed, otherwise a head with its buttons above groups of rows. One call of
 * useProjectDocuments feeds the groups: timestamps go to the specs and the breakdown, documents
 * and titles to the outputs. A failed load puts its message in place of all groups, while the head
 * stays, so the list can still be refreshed.
 */
import { ChevronRight, FileText, FolderOpen, RefreshCw } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { type ProjectRecord, placeAtWork, placeFields } from '../../../common/project';
import { isSeriesProject } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  BASIC_INFO_PATH,
  getProjectTypeLabelKey,
  projectTypeOrGeneral,
  showInFolder,
  useProjectStore,
} from '../../stores';
import { IconButton } from '../../widgets';
import { showFile } from '../documentFiles';
import { DocumentGroup, DocumentRow, FileRow } from './DocumentRow';
import { OutputDocuments } from './OutputDocuments';
import { useProjectDocuments } from './useProjectDocuments';
import './ProjectDocumentList.css';

/** Has a group of its own, with the breakdown it tells of. */
const BREAKDOWN_REPORT = 'vudezi-report.md';

/** What the project is built on and what its stages have written. */
export function ProjectDocumentList() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  if (!project) return null;
  // Collapsing the sidebar unmounts Documents, and the key does the same when another project is
  // opened. In both cases the section starts unfolded again, and nothing of the former project's
  // local state is carried over.
  return isCollapsed ? (
    <IconButton
      label={t('documents.title')}
      className="sidebar-row"
      onClick={() => useProjectStore.getState().toggleSidebar()}
    >
      <FileText size={20} strokeWidth={1.6} />
    </IconButton>
  ) : (
    <Documents key={project.id} project={project} />
  );
}

function Documents({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(true);
  const isPointedAt = useProjectStore((state) => state.guideHighlight === 'left');
  // The hook is told whether the section is unfolded: changes that arrive while it is folded cost
  // no request, and unfolding it asks for the list again.
  const { documents, titles, fileTimestamps, isLoading, error, reload } = useProjectDocuments(
    project,
    isOpen,
  );
  // Without this filter a 'viral-replicate' project would show the report twice, here and in the
  // breakdown group. The memo keeps the same array between renders, so the sort in OutputDocuments
  // is not run again for nothing.
  const outputs = useMemo(
    () => documents.filter(({ relativePath }) => relativePath !== BREAKDOWN_REPORT),
    [documents],
  );
  // The written documents of a series belong to its episodes, so the outputs group is left out for
  // it. The specs are shown either way.
  const isSeries = isSeriesProject(project);

  function openFolder() {
    void showInFolder({ ...placeFields(placeAtWork(project)), path: '' });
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
        <IconButton label={t('documents.refresh')} aria-busy={isLoading} onClick={() => void reload()}>
          <RefreshCw size={16} />
        </IconButton>
        <IconButton label={t('documents.openFolder')} onClick={openFolder}>
          <FolderOpen size={16} />
        </IconButton>
      </header>
      {isOpen && (
        <div className="project-documents__body">
          {error ? (
            <p className="project-documents__note" role="alert">
              {error}
            </p>
          ) : (
            <>
              <Specs project={project} timestamps={fileTimestamps} />
              {projectTypeOrGeneral(project.projectType) === 'viral-replicate' && (
                <Breakdown project={project} timestamps={fileTimestamps} />
              )}
              {!isSeries && (
                <OutputDocuments
                  project={project}
                  documents={outputs}
                  titles={titles}
                  isLoading={isLoading}
                  reload={reload}
                />
              )}
            </>
          )}
        </div>
      )}
    </section>
  );
}

interface GroupProps {
  project: ProjectRecord;
  /**
   * Keyed by relative path. A file without an entry gives undefined, and its row then has no time
   * at its side.
   */
  timestamps: Record<string, string>;
}

/**
 * The two rows work differently. Basic info is opened from here without reading a file, so it is a
 * DocumentRow with a handler of its own, its topic as the hint and the project type at its side.
 * The visual spec is a file, so FileRow reads it and, by its ending, takes the JSON opener.
 */
function Specs({ project, timestamps }: GroupProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Can be missing, in which case the row simply has nothing at its side.
  const typeKey = getProjectTypeLabelKey(project.projectType);
  const basicInfo = t('documents.spec.basicInfo');
  const visualSpec = t('documents.spec.visualSpec');
  return (
    <DocumentGroup title={t('documents.group.specs')}>
      <DocumentRow
        path={BASIC_INFO_PATH}
        name={basicInfo}
        hint={project.topic}
        aside={typeKey && t(typeKey)}
        onOpen={() => {
          // The path serves as the identity of the opened file: DocumentRow compares it to mark
          // the row as current.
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
    </DocumentGroup>
  );
}

/**
 * The path of each pair does three jobs: it is the React key, the key of the timestamp, and by its
 * ending the choice of opener, JSON for the brief and Markdown for the report.
 */
function Breakdown({ project, timestamps }: GroupProps) {
  const { t } = useTranslation();
  const files = [
    ['vudezi-brief.json', t('documents.vudezi.brief')],
    [BREAKDOWN_REPORT, t('documents.vudezi.fullReport')],
  ] as const;
  return (
    <DocumentGroup title={t('documents.group.vudeziReport')}>
      {files.map(([path, name]) => (
        <FileRow key={path} project={project} path={path} name={name} time={timestamps[path]} />
      ))}
    </DocumentGroup>
  );
}
