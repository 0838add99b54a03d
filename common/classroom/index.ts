/**
 * Plain data for the mini classroom: categories hold their courses, each course also carries a
 * category_id, and null marks absent details.
 */
export interface Course {
  id: string;
  category_id: string;
  title: string;
  cover_url: string | null;
  video_url: string | null;
  description: string | null;
  /** Seconds. */
  duration: number | null;
  sort_order: number;
}

export interface CourseCategory {
  id: string;
  name: string;
  sort_order: number;
  courses: Course[];
}

/** What the mini classroom offers. */
export interface MiniClassroomData {
  categories: CourseCategory[];
}
