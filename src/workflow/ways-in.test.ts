/*
 * Opens the workflow on given projects and moves between videos, then compares two things:
 * workflowDraft(), which holds the work at hand, and project(id), which reads what is kept for one
 * original. Two tables of routes feed the shared test bodies. The routes in waysBack return to
 * videos that already have a project, and those in waysIn bring in a file that has no look of its
 * own. The kept project is mostly polled, so a save may follow a change a little later, while some
 * draft checks run at once on purpose.
 */
import { expect, test } from 'vitest';
import { defaultVideoTitle, shortLink, watchLink } from '../bridge/video-links';
import { type Project, SAMPLE_CAPTION } from '../model/project';
import type { Recommendation } from '../model/recommendation';
import { workflowDraft } from './core/draft';
import { action, openWorkflow, original, VIDEO_A, VIDEO_B, videoFile } from './testing';

// Two videos worked on in turn, by every way in: what was chosen for one never shows up in the other.

type Workflow = ReturnType<typeof openWorkflow>;

/**
 * Differs from talk in every field, so a value that leaks from one video to the other fails the
 * match whichever field it is in.
 */
const song = {
  headline: '봄날 후렴',
  caption: '첫 자막',
  reinterpretationNote: '노래의 해설',
  bgm: { preset: 'warm-lofi', mode: 'replace', volume: 0.3 },
  videoScale: 1.15,
  recommendKind: 'music',
  musicTargetDuration: 35,
  outputLanguage: 'en',
  style: 'ticket',
} as const;

/**
 * The undefined bgm is listed on purpose: with it in the expected object, a match fails if the
 * music of song is still in the draft. The satisfies clause checks the field names against Project
 * and keeps the literal types.
 */
const talk = {
  headline: '김치찌개',
  caption: '둘째 자막',
  reinterpretationNote: '요리의 해설',
  bgm: undefined,
  videoScale: 1,
  recommendKind: 'talk',
  musicTargetDuration: 26,
  outputLanguage: 'ja',
  style: 'layout-paper',
} as const satisfies Partial<Project>;

/**
 * Belongs to project a alone. Finding it there after two changes of video shows that the work on b
 * did not replace or clear it. The cast lets the card leave out fields that don't matter here.
 */
const cards = { recommendations: [{ start: 0, end: 5, headline: '손으로 쓴 카드' } as Recommendation] };

/**
 * Both videos are known twice, as saved links and as the source of a kept project, so a route that
 * starts from a link and one that starts from a project have something to find.
 */
function openWithBoth() {
  const links = [VIDEO_A, VIDEO_B].map(id => ({ id, title: `링크 ${id}`, url: '', createdAt: 1 }));
  const projects = [
    original('a', { sourceYoutubeId: VIDEO_A, ...song, ...cards }),
    original('b', { sourceYoutubeId: VIDEO_B, ...talk }),
  ];
  return openWorkflow('shorts-create', { projects, rooms: { library: { savedSources: () => links } } });
}

/**
 * Picks by project id, not by video id, and goes to shorts-create first because the previous step
 * may have ended on another page.
 */
const pressKept = async ({ host, press }: Workflow, id: string) => {
  host.navigate('shorts-create');
  await press('#workflow-original-select');
  await press(`[data-workflow-original="${id}"]`);
};

/**
 * A row gets both the video id and the project id and uses the one its route needs. Some rows
 * return a promise and others need not, so callers await the result in either case.
 */
const waysBack: [string, (workflow: Workflow, video: string, project: string) => unknown][] = [
  ['a found video', ({ services }, id) => services.workflowPickSource({ id })],
  ['a saved link', ({ services }, id) => services.prepareSavedShorts(id)],
  [
    'a saved link on its way to the download',
    ({ services }, id) => services.sendToUpload({ kind: 'link', link: { id, title: id } }),
  ],
  [
    'a pasted text with a link',
    async ({ host, enter, press }, id) => {
      host.navigate('shorts-create');
      // The link sits inside a sentence, so the id has to be found within the text instead of the
      // whole field being read as an address.
      await enter('#workflow-url', `이 영상 봐요 ${shortLink(id)}`);
      await press(action('workflow-confirm-link'));
    },
  ],
  [
    'the list of kept originals',
    async (workflow, id, project) => {
      // The link field is emptied first, so that the project picked next is what names the video.
      // The check after it shows that the draft takes its video id from that project.
      await workflow.enter('#workflow-url', '');
      await pressKept(workflow, project);
      expect(workflowDraft().id).toBe(id);
    },
  ],
];

test.each(waysBack)('%s brings each video back with all that is its own', async (_, goTo) => {
  const workflow = openWithBoth();
  const { host, press, enter, project } = workflow;
  // Waits for both ids, since a draft that has the right video may not be tied to its project yet,
  // and the matches that follow read the fields of that project.
  const arrive = async (video: string, id: string) => {
    await goTo(workflow, video, id);
    await expect.poll(() => workflowDraft()).toMatchObject({ id: video, projectId: id });
  };
  await arrive(VIDEO_A, 'a');
  expect(workflowDraft()).toMatchObject(song);
  host.navigate('shorts-create');
  await enter('#workflow-headline', '새로 쓴 제목');

  await arrive(VIDEO_B, 'b');
  expect(workflowDraft()).toMatchObject(talk);
  // Read after the move to b: the headline typed for a has to end up in a, although the draft
  // already shows the other video.
  await expect.poll(() => project('a')?.headline).toBe('새로 쓴 제목');
  await arrive(VIDEO_A, 'a');
  // One field differs from song. The typed headline replaces '봄날 후렴', and the other eight values
  // must come back as they were.
  const now = { ...song, headline: '새로 쓴 제목' };
  expect(workflowDraft()).toMatchObject(now);
  host.navigate('shorts-create');
  await press('#workflow-ready-edit');
  // Opening the editor must not cost a its cards, and it marks the typed headline as edited. The
  // next check shows that b took nothing from this.
  expect(project('a')).toMatchObject({ ...now, ...cards, _globalHeadlineEdited: true });
  expect(project('b')).toMatchObject(talk);
});

test.each(waysBack)(
  '%s gets what was written before there was any video, and the next one doesn’t',
  async (_, goTo) => {
    const workflow = openWithBoth();
    await workflow.enter('#workflow-headline', '미리 쓴 제목');
    await workflow.enter('#workflow-caption', '미리 쓴 자막');
    const ahead = { headline: '미리 쓴 제목', caption: '미리 쓴 자막' };
    // Not awaited yet, so the next line sees the draft while the route may still be under way. The
    // texts written ahead must not vanish even for that moment.
    const going = goTo(workflow, VIDEO_A, 'a');
    expect(workflowDraft()).toMatchObject(ahead);
    await going;
    // The order of the spreads is the rule: headline and caption come from what was written ahead,
    // and the rest, such as the 1.15 scale, from project a.
    await expect.poll(() => workflowDraft()).toMatchObject({ ...song, ...ahead, projectId: 'a' });
    await goTo(workflow, VIDEO_B, 'b');
    // The texts were used up by the first video: b shows its own '김치찌개' and not '미리 쓴 제목'.
    await expect.poll(() => workflowDraft()).toMatchObject({ ...talk, projectId: 'b' });
    await expect.poll(() => workflow.project('a')).toMatchObject({ ...song, ...ahead });
  },
);

test('the texts of a file that is lost are for no other video', async () => {
  const draft = { projectId: 'a', title: '원본 a', headline: 'A 제목' };
  const { host, services, press, toasts } = openWorkflow('shorts-create', { draft, projects: [original('a')] });
  // Makes the file of project a unreadable. Opening the editor then gives one message and leaves
  // the draft's headline in place, so a failed read alone throws no text away.
  host.readVideo = async () => undefined;
  await press('#workflow-ready-edit');
  expect([toasts.length, workflowDraft().headline]).toEqual([1, 'A 제목']);
  services.workflowPickSource({ id: VIDEO_A });
  // Checked without waiting: choosing another video has to drop the old headline in the same step.
  expect(workflowDraft().headline).toBe('');
});

/**
 * A function, so that each use gets a project of its own. Its caption is the sample text, which
 * the test below expects to count as no caption.
 */
const fresh = () => original('new', { caption: SAMPLE_CAPTION });

/**
 * The last row first chooses VIDEO_B and then picks a file for it, so a found video already stands
 * in the draft when the file arrives.
 */
const waysIn: [string, (workflow: Workflow) => unknown][] = [
  [
    'a picked file',
    async ({ press }) => {
      await press('#workflow-original-select');
      await press(action('workflow-original-file'));
    },
  ],
  ['a shared file', ({ services }) => services.openSharedVideo(fresh(), videoFile())],
  ['an imported file', workflow => pressKept(workflow, 'new')],
  [
    'a file for another found video',
    async ({ services, press }) => {
      services.workflowPickSource({ id: VIDEO_B });
      await press('#workflow-original-select');
      await press(action('workflow-original-file'));
    },
  ],
];

test.each(waysIn)('%s takes the look of the last video, and nothing that belongs to it', async (_, goTo) => {
  const projects = [original('a', song), fresh()];
  const workflow = openWorkflow('shorts-create', { projects });
  await pressKept(workflow, 'a');
  await goTo(workflow);
  const { style, musicTargetDuration } = song;
  // Of song, style and musicTargetDuration carry over, 'ticket' and 35. Its headline and caption
  // do not, and recommendKind goes back from 'music' to 'talk'.
  const start = { headline: '', caption: '', style, musicTargetDuration, recommendKind: 'talk' };
  // A draft without an outputLanguage counts as 'original' here, so a missing value passes and the
  // 'en' of song does not.
  const { bgm, videoScale, reinterpretationNote, projectId, outputLanguage = 'original' } = workflowDraft();
  expect({ ...workflowDraft(), outputLanguage }).toMatchObject({ ...start, outputLanguage: 'original' });
  expect([bgm, videoScale, reinterpretationNote]).toEqual([undefined, undefined, undefined]);
  await expect.poll(() => workflow.project(projectId)).toMatchObject({ ...start, outputLanguage });
  expect(workflow.project('a')).toMatchObject(song);
});

test('what was chosen ahead of the first original goes before that one’s own settings', async () => {
  const inTicket = { ...song, captionEmphasisColor: '#974725' };
  const workflow = openWorkflow('template-select', { projects: [original('a', inTicket)] });
  await workflow.press('[data-workflow-template-set="frame"]');
  await workflow.enter('#workflow-caption', '미리 쓴 자막');
  await workflow.press(action('workflow-batch'));
  expect(workflow.toasts.at(-1)).toBe('원본 영상 선택으로 영상을 연결한 뒤 자동 생성해주세요.');
  await pressKept(workflow, 'a');
  // Style and caption were chosen before the original was linked and win over its 'ticket' and '첫
  // 자막'. The emphasis colour follows the new template as well: the kept project ends with #e4f2a3
  // instead of its own #974725.
  const both = { ...song, style: 'frame', caption: '미리 쓴 자막' };
  expect(workflowDraft()).toMatchObject(both);
  await expect.poll(() => workflow.project('a')).toMatchObject({ ...both, captionEmphasisColor: '#e4f2a3' });
});

test('without an original the commentary waits for it, and no button tells more than that', async () => {
  const { press, project, toasts } = openWorkflow('shorts-create', {
    draft: { id: VIDEO_A, url: watchLink(VIDEO_A), title: defaultVideoTitle(VIDEO_A) },
  });
  await press(action('workflow-monetize-script'));
  expect(toasts.pop()).toContain('원본을 연결하면 시간표 자막도');
  await press(action('workflow-monetize-reinterp'));
  // The commentary can be written with just a link: it has some text while projectId is still
  // empty. The title was made from the video id, and that id must not slip into the headline.
  const { reinterpretationNote, headline, projectId } = workflowDraft();
  expect([reinterpretationNote, projectId]).toEqual([expect.stringMatching(/./), '']);
  expect(headline).not.toContain(VIDEO_A);
  await press('#workflow-original-select');
  await press(action('workflow-original-file'));
  // Picking the file creates the project, which must take over the very note and headline made
  // before it existed.
  const own = { reinterpretationNote, headline, showReinterpretation: true, channelName: '내 채널' };
  expect(project(workflowDraft().projectId)).toMatchObject(own);
});
