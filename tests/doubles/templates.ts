/*
 * Fills the hosted double's tables and the storage double's objects with sample templates and
 * prompts. Files go into storage under keys that the table rows then name, so both sides must
 * spell a key alike. The rows are computed from the position in the template list, which makes
 * each run produce the same categories, dates and likes. Calling it again sets the same tables and
 * keys anew.
 */
import type { Doubles } from '.';
import { film } from './media';
import { paint } from './production/pictures';

const SHAPES = {
  wide: { width: 640, height: 360 },
  landscape: { width: 600, height: 450 },
  square: { width: 480, height: 480 },
  tall: { width: 270, height: 480 },
};

// Title, shape, author.
const TEMPLATES: [string, keyof typeof SHAPES, string?][] = [
  ['海上列车', 'wide', '南风工作室'],
  ['山海经 · 第一卷', 'landscape', '墨间'],
  ['纸狐狸', 'tall', 'Marta Vidal'],
  ['七月的桃：一支三十秒的水果广告', 'square', '果壳厨房'],
  ['红绸', 'tall', '阿沐'],
  ['鲸落之城', 'wide', '周野'],
  ['雨中的第七个路灯', 'wide', '周野'],
  ['一路向西', 'landscape', 'Kenji Mori'],
  ['风暴眼', 'tall', '阿沐'],
  ['最后一张船票', 'wide'],
  ['老船长口述史', 'square', '海盐工作室'],
  ['第九级台阶', 'landscape', '林小满'],
  ['码头面馆', 'wide', '周野'],
  ['一盏茶的时间', 'wide', 'Tessaloom'],
  ['守灯人', 'landscape', '南风工作室'],
  ['候车室的一天', 'wide', 'Marta Vidal'],
  ['七年没寄出的信', 'wide', '墨间'],
  ['我们在对岸见', 'square', '海盐工作室'],
];

/** Fills the template market and the prompt gallery. The first template has a film; all share one canvas. */
export async function publishTemplates(
  { hosted, storage }: Doubles,
  canvas: object = EXAMPLE,
): Promise<void> {
  hosted.table('canvas_template_categories').set([
    { id: 1, name: '短片', sort_order: 1 },
    { id: 2, name: '广告', sort_order: 2 },
  ]);
  // Writes straight into the map, so no credentials have to be issued for the samples.
  const put = (key: string, bytes: Buffer, type: string) => storage.objects.set(key, { bytes, type });
  put('shares/canvas.json', Buffer.from(JSON.stringify(canvas)), 'application/json');
  put('shares/film', await film({ width: 320, height: 180, seconds: 4 }), 'video/mp4');
  // The title is part of the key, so two templates with the same title would share one cover. The
  // first template's picture is painted too, although its cover is the film: the example canvas
  // shows it.
  for (const [title, shape] of TEMPLATES) {
    const { width, height } = SHAPES[shape];
    put(`shares/${title}`, await paint(title, width, height), 'image/png');
  }
  // Categories alternate between 1 and 2. The days run down from 28, so the list goes from newest
  // to oldest; the 18 templates end at day 11. More than 19 would reach days of one digit, which
  // breaks the form of the date.
  hosted.table('canvas_template_shares').set(
    TEMPLATES.map(([title, , author], at) => ({
      id: `share-${at + 1}`,
      user_id: 'somebody',
      title,
      category_id: (at % 2) + 1,
      cover_oss_key: at === 0 ? 'shares/film' : `shares/${title}`,
      cover_media_type: at === 0 ? 'video' : 'image',
      canvas_oss_key: 'shares/canvas.json',
      node_count: 3,
      author_display_name: author ?? null,
      review_status: 'approved',
      is_featured: at < 2,
      is_official: at === 1,
      submitted_at: `2026-12-${28 - at}T13:40:00Z`,
    })),
  );

  hosted.table('categories').set([
    { id: 1, name: '人像' },
    { id: 2, name: '产品' },
  ]);
  hosted.table('prompt_gallery').set(
    Array.from({ length: 45 }, (_, at) => {
      // The titles repeat once the list is used up: at 18 the first title returns, and the number
      // behind it, 19, keeps the entries distinct.
      const [title] = TEMPLATES[at % TEMPLATES.length]!;
      return {
        id: at + 1,
        title: `${title} ${at + 1}`,
        description: '',
        content: `${title}，黄昏的光，电影感，35 毫米镜头`,
        translated_content: at % 2 ? '' : `Picture ${at + 1}, light of dusk, cinematic, 35 mm lens`,
        language: 'zh',
        category_id: (at % 2) + 1,
        featured: at < 30,
        media: [`${hosted.url}/pictures/${encodeURIComponent(title)}.png`],
        media_thumbnails: [],
        author_name: 'Mori',
        likes: at,
        results_count: 3,
      };
    }),
  );
}

/**
 * Declared before the canvas because that reads it while the module loads. The ids s1 to s3
 * matter: an edge of the canvas starts at the handle shot-s1.
 */
const shots = ['水面', '站台', '车窗'].map((scene, at) => ({
  id: `s${at + 1}`,
  shotNumber: at + 1,
  scene,
  shotType: '远景',
  cameraMovement: '固定',
  description: '列车从左侧驶入，云映在水里',
  dialogue: '',
  duration: 5,
  customFields: {},
}));

/**
 * The default canvas of publishTemplates. It may stand below that function because a default value
 * is read at the call, not at the declaration. Edges refer to nodes by id, so renaming a node
 * means changing its edges, and the picture's address must match a key stored under shares.
 */
const EXAMPLE = {
  nodes: [
    {
      id: 'idea',
      type: 'canvasScene',
      position: { x: 0, y: 40 },
      data: { label: '海上列车', content: '退潮以后，铁轨露出水面。' },
    },
    { id: 'board', type: 'storyboard', position: { x: 380, y: 0 }, data: { label: '分镜 · 黄昏', shots } },
    {
      id: 'picture',
      type: 'aiImage',
      position: { x: 1300, y: 40 },
      data: { label: '水面', status: 'done', resultImageUrl: 'oss://shares/海上列车' },
    },
    { id: 'odd', type: 'hologram', position: { x: 0, y: 400 }, data: { label: '从别处来的' } },
  ],
  edges: [
    { id: 'e1', source: 'idea', target: 'board' },
    { id: 'e2', source: 'board', target: 'picture', sourceHandle: 'shot-s1' },
  ],
};
