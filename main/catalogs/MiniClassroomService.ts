/*
 * Reads the course categories and the courses for a signed-in user and nests each course under its
 * category. The two tables are fetched side by side and joined here by `category_id`.
 */
import type { Course, CourseCategory, MiniClassroomData } from '../../common/classroom';
import { supabaseAuthService } from '../account';

export class MiniClassroomService {
  /** The courses by category. Null when signed out or when the backend does not answer; the log tells why. */
  async getData(): Promise<MiniClassroomData | null> {
    try {
      // The await matters: without it a rejection in `readCourses` would get past the catch below.
      if ((await supabaseAuthService.getCurrentSession()).loggedIn) return await readCourses();
      console.warn('[MiniClassroomService] not logged in');
    } catch (error) {
      console.error('[MiniClassroomService] getData threw:', error);
    }
    return null;
  }
}

export const miniClassroomService = new MiniClassroomService();

async function readCourses(): Promise<MiniClassroomData | null> {
  const client = supabaseAuthService.getClient();
  const [categories, courses] = await Promise.all([
    client.read<Omit<CourseCategory, 'courses'>>('course_categories', {
      select: 'id, name, sort_order',
      order: ['sort_order'],
    }),
    client.read<Course>('courses', {
      select: 'id, category_id, title, cover_url, video_url, description, duration, sort_order',
      order: ['sort_order'],
    }),
  ]);
  // One failed table is enough to give up, so half a classroom is not shown.
  for (const [table, { error }] of Object.entries({ categories, courses })) {
    if (!error) continue;
    console.warn(`[MiniClassroomService] fetch ${table} failed:`, error.message);
    return null;
  }
  // A category without courses keeps an empty list, and a course whose category was not read is
  // left out. Both keep their sort order.
  return {
    categories: (categories.data ?? []).map((category) => ({
      ...category,
      courses: (courses.data ?? []).filter(({ category_id: id }) => id === category.id),
    })),
  };
}
