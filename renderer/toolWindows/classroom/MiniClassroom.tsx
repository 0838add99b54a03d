/*
 * Decides in steps whether courses can be shown, then lists and plays them. Without a hosted
 * service a placeholder stands in the window; with one, the session is checked, and only a
 * signed-in user reaches the component that loads the courses. That one keeps the loaded data, the
 * chosen category and the course being played, and swaps the whole window for the player while a
 * course is set. Loading, failure and an empty list each have their own message.
 */
import { GraduationCap, RefreshCw, UserRound } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { Course, CourseCategory } from '../../../common/classroom';
import { messageOf } from '../../../common/errors';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { useLoaded, useProjectStore } from '../../stores';
import { Button, EmptyState, IconButton, LeftOut, PublishedMedia, Spinner } from '../../widgets';
import { ToolWindow } from '../frame';
import { CourseCard } from './CourseCard';
import { CoursePlayer } from './CoursePlayer';
import './MiniClassroom.css';

/**
 * Means that no category is singled out. It is both the first choice in the navigation and the
 * initial state, so it must differ from the id of any real category.
 */
const ALL = '';

/** Short courses about the studio. */
export function MiniClassroom() {
  // The check stands in a component of its own, so the hooks below run only where there is a
  // service, and no session is asked for otherwise.
  if (hasHostedService()) return <ClassroomForAccounts />;
  return (
    <ToolWindow route="mini-classroom" input={null}>
      <LeftOut room="classroom" icon={<GraduationCap />} />
    </ToolWindow>
  );
}

/** They are for those who are signed in. */
function ClassroomForAccounts() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const session = useLoaded('session', async () => {
    const answer = await appBridge.account.supabaseGetSession();
    // An answer without success counts as not signed in, which leads to the sign-in request rather
    // than to an error.
    return answer.success && answer.data.loggedIn;
  });
  // Whoever signs in while the window is open need not open it anew.
  const hasSignedIn = useProjectStore((state) => state.accountLoggedIn);
  // Either source is enough. The store's flag opens the classroom even while the session is still
  // loading or after its check has failed; the session's value is read only once it is ready.
  const isSignedIn = hasSignedIn || (session.state === 'ready' && session.value);

  if (isSignedIn) return <Classroom />;
  return (
    <ToolWindow route="mini-classroom" input={null}>
      {session.state === 'loading' ? (
        <Wait text={t('tools.classroom.checkingSignIn')} />
      ) : (
        <EmptyState
          icon={<UserRound size={28} strokeWidth={1.4} />}
          title={t('tools.classroom.signInFirst')}
          text={t('tools.classroom.signInHint')}
          action={
            <Button tone="primary" onClick={() => navigate('/account')}>
              {t('account.goToLogin')}
            </Button>
          }
        />
      )}
    </ToolWindow>
  );
}

function Classroom() {
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.classroom.${key}`);
  const [round, setRound] = useState(0);
  // `round` is the key of the load: raising it from 0 to 1 is all that `reload` does to fetch the
  // data again, for refresh and retry alike.
  const data = useLoaded(round, () => appBridge.miniClassroom.getData());
  // A reload leaves this choice as it is. If the new categories no longer include it, the list is
  // empty and the text for an empty category shows.
  const [categoryId, setCategoryId] = useState(ALL);
  const [playing, setPlaying] = useState<Course>();
  const reload = () => setRound(round + 1);

  // This return has to stay below the hooks, whose number and order must be the same on each
  // render. Classroom itself stays mounted during playback, so going back finds the same category
  // and the data already loaded.
  if (playing) return <CoursePlayer course={playing} onBack={() => setPlaying(undefined)} />;
  // Empty while loading, after a failure and when the answer holds no categories. The refresh
  // button and the navigation depend on it, so they are absent in those cases.
  const categories = (data.state === 'ready' && data.value?.categories) || [];
  return (
    <ToolWindow
      route="mini-classroom"
      actions={
        categories.length > 0 && (
          <IconButton label={t('common.refresh')} onClick={reload}>
            <RefreshCw size={16} />
          </IconButton>
        )
      }
      input={
        categories.length > 0 && (
          <nav className="classroom-categories">
            {[{ id: ALL, name: text('all') }, ...categories].map(({ id, name }) => (
              <button
                key={id}
                type="button"
                aria-current={id === categoryId || undefined}
                onClick={() => setCategoryId(id)}
              >
                {name}
              </button>
            ))}
          </nav>
        )
      }
    >
      {data.state === 'loading' && <Wait text={text('loading')} />}
      {data.state === 'failed' && (
        <EmptyState
          title={messageOf(data.error, text('failed'))}
          action={<Button onClick={reload}>{t('common.retry')}</Button>}
        />
      )}
      {data.state === 'ready' && (
        <Courses
          courses={coursesOf(categories, categoryId)}
          isEmpty={categories.length === 0}
          onPlay={setPlaying}
        />
      )}
    </ToolWindow>
  );
}

/**
 * Keeps the order of categories and of the courses within them. With A holding [1, 2] and B
 * holding [3], ALL gives [1, 2, 3], B gives [3], and an unknown id gives an empty list.
 */
function coursesOf(categories: readonly CourseCategory[], categoryId: string): Course[] {
  return categories
    .filter(({ id }) => categoryId === ALL || id === categoryId)
    .flatMap(({ courses }) => courses);
}

/**
 * `isEmpty` tells apart two reasons for an empty list: there are no categories at all, or the
 * chosen one has no courses. It only picks the text.
 */
function Courses(props: { courses: Course[]; isEmpty: boolean; onPlay: (course: Course) => void }) {
  const { t } = useTranslation();
  if (props.courses.length === 0) {
    return (
      <EmptyState
        icon={<GraduationCap size={28} strokeWidth={1.4} />}
        title={t(`tools.classroom.${props.isEmpty ? 'empty' : 'emptyCategory'}`)}
      />
    );
  }
  return (
    <PublishedMedia>
      <div className="classroom-courses">
        {props.courses.map((course) => (
          <CourseCard key={course.id} course={course} onPlay={() => props.onPlay(course)} />
        ))}
      </div>
    </PublishedMedia>
  );
}

function Wait({ text }: { text: string }) {
  return <EmptyState icon={<Spinner />} title={text} />;
}
