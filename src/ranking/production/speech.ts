/*
 * Gives the playing scenes their spoken captions before recording, one scene at a time. An edited
 * scene is heard only where its subtitles do not reach, a scene already recognised at most loses
 * its sound labels, and the rest go through recognition, which resumes from the cache in the
 * draft. Recognition takes long, so its results are written only after the row is looked up again
 * by id and its speech key still matches the one taken at the start.
 */
import { hasOwnScene } from '../../language/display-texts';
import type { TranscriptSegment } from '../../model/transcript';
import { abortError, isAbort } from '../../shared/abort';
import type { HighlightProgress } from '../../speech/recognition/worker-protocol';
import { untilSaved } from '../core/autosave';
import { changed } from '../core/edits';
import type { Job } from '../core/lock';
import { isOnProject, rowWithId, type Studio } from '../core/state';
import { sceneLanguage, unheardParts, withHeardPart } from '../model/heard-data';
import { playingRows, type RankingRow, type RankingSpeechCache } from '../model/project-data';
import {
  hasRankingSpeech,
  isRankingSoundCue,
  RANKING_SPEECH_ENGINE,
  rankingSpeechCues,
  rankingSpeechKey,
  rankingSpeechLanguage,
} from '../model/speech-data';
import { rankingLoadSource } from '../store/ranking-store';

const STOPPED = '대사 인식을 중지했어요.';

/** Recognises what is said in every scene that brings no captions of its own. What is found stays in the draft. */
export async function prepareSpeechForProduction(studio: Studio, job: Job): Promise<void> {
  const language = rankingSpeechLanguage(studio.project);
  const rows = playingRows(studio.project);
  for (const [index, row] of rows.entries()) {
    job.check(STOPPED);
    const position = `${index + 1}/${rows.length}`;
    if (hasOwnScene(row)) await hearTheRest(studio, job, row, position);
    else if (hasRankingSpeech(row, language)) dropSoundLabels(studio, row);
    else await recognise(studio, job, row, position);
    // Saved scene by scene, so a stop in a later one does not cost the earlier ones.
    await untilSaved(studio);
  }
  job.check(STOPPED);
  // Asks the draft as it is now, not the list from the start. Edited scenes are judged by their
  // unheard parts, the others by their recognised speech.
  const isHeard = (row: RankingRow) =>
    hasOwnScene(row) ? !unheardParts(row, sceneLanguage(row, language)).length : hasRankingSpeech(row, language);
  if (!playingRows(studio.project).every(isHeard)) {
    throw new Error('선택 구간의 대사 인식을 완료하지 못했어요. 다시 시도해주세요.');
  }
}

function writeSpeech(studio: Studio, rowId: string, fields: Partial<RankingRow>): void {
  // If the row is gone, the fields land in a throwaway object instead of raising an error.
  Object.assign(rowWithId(studio, rowId) ?? {}, fields);
  changed(studio, `speech:${rowId}`);
}

function dropSoundLabels(studio: Studio, { id, spokenCues = [] }: RankingRow): void {
  const said = spokenCues.filter(({ text }) => !isRankingSoundCue(text));
  // Writes only when a label was dropped, so a second production of the same draft keeps its
  // revision. If labels were all there was, the scene is marked as empty.
  if (said.length < spokenCues.length) writeSpeech(studio, id, { spokenCues: said, speechEmpty: !said.length });
}

async function readSource({ rank, sourceId }: RankingRow, job: Job): Promise<Blob> {
  const source = await rankingLoadSource(sourceId);
  job.check(STOPPED);
  if (!source?.size) throw new Error(`${rank}위 원본을 다시 연결해주세요.`);
  return source;
}

/**
 * A fraction of 0 is handed on as `undefined`, so such a report carries only its label.
 */
const reporter =
  (job: Job, { rank }: RankingRow, seconds: number, position: string) =>
  ({ message, fraction }: HighlightProgress) =>
    job.report(
      `Whisper 음성 인식 ${position} · ${rank}위 ${Math.round(seconds)}초 · ${message}`,
      fraction || undefined,
    );

/** Seconds before a part in which the sentence may have begun that it cuts through. */
const LONGEST_SENTENCE = 6;

/** Listens to what an edited scene plays beyond its subtitles, and adds the lines that are said there. */
async function hearTheRest(studio: Studio, job: Job, row: RankingRow, position: string): Promise<void> {
  const language = sceneLanguage(row, rankingSpeechLanguage(studio.project));
  const parts = unheardParts(row, language);
  if (!parts.length) return;
  // Taken before the first wait, to tell later whether the scene is still the one that was
  // listened to.
  const key = rankingSpeechKey(row, language);
  const source = await readSource(row, job);
  const { findAiHighlights } = await import('../../speech/recognition/ai-highlights');
  // A part from 20 to 40 is read from 14 and resumed at 20. A part that begins at 3 is read from
  // 0, not from -3.
  for (const part of parts) {
    let isSilent = false;
    const result = await findAiHighlights(source, {
      duration: row.duration,
      // A sentence that began before the part is heard whole.
      range: { start: Math.max(0, part.start - LONGEST_SENTENCE), end: part.end },
      resumeAt: part.start,
      language,
      transcriptOnly: true,
      signal: job.signal,
      onProgress: reporter(job, row, part.end - part.start, position),
      // A complete transcript without segments means silence. The rejection that may follow is
      // then swallowed below, and the part is recorded as heard with no lines, so it is not
      // listened to again.
      onTranscript(segments, complete) {
        isSilent = complete && !segments.length;
      },
    }).catch(error => {
      if (isAbort(error) || !isSilent) throw error;
    });
    job.check(STOPPED);
    // Looked up for each part, because the previous one has already added its lines. A changed key
    // ends the run like a stop, not like a failure.
    const now = rowWithId(studio, row.id);
    if (!now || rankingSpeechKey(now, language) !== key) throw abortError(STOPPED);
    writeSpeech(studio, row.id, withHeardPart(now, part, result?.segments ?? [], language));
  }
}

async function recognise(studio: Studio, job: Job, row: RankingRow, position: string): Promise<void> {
  const { id, start, end } = row;
  const language = rankingSpeechLanguage(studio.project);
  const key = rankingSpeechKey(row, language);
  const projectId = studio.project.id;
  // Guards the writes below: it gives nothing after a cancel, in another draft, for a removed row,
  // or once the key has changed.
  const currentRow = () => {
    const now = isOnProject(studio, projectId) && !job.signal.aborted ? rowWithId(studio, id) : undefined;
    return now && rankingSpeechKey(now, language) === key ? now : undefined;
  };
  const knownCache = () => {
    const cache = currentRow()?.speechCache;
    return cache?.key === key ? cache : undefined;
  };
  // The segments are cloned, so the draft shares no objects with the recogniser.
  const cacheOf = (segments: TranscriptSegment[], complete: boolean, processedUntil: number): RankingSpeechCache => ({
    key,
    language,
    engine: RANKING_SPEECH_ENGINE,
    segments: structuredClone(segments),
    complete,
    processedUntil,
  });
  /** Marks a scene in which nothing is said, and tells whether this is one. */
  const settleSilence = () => {
    const cache = knownCache();
    // An unfinished cache without segments proves nothing, since speech may still follow. Only a
    // complete one counts as silence.
    if (!cache?.complete || cache.segments.length) return false;
    writeSpeech(studio, id, { spokenCues: [], speechEmpty: true, captionOrigin: 'speech-unrecognized' });
    return true;
  };

  const source = await readSource(row, job);
  // Silence found in an earlier run is settled here without starting the recogniser.
  if (settleSilence()) return;

  const { findAiHighlights } = await import('../../speech/recognition/ai-highlights');
  // In the test, a scene from 10 to 40 is stopped at the window from 35. The next run begins
  // reading at 29.5 instead of 10.
  const cache = knownCache();
  const result = await findAiHighlights(source, {
    duration: row.duration,
    range: { start, end },
    language,
    transcriptOnly: true,
    transcript: cache?.segments,
    transcriptComplete: cache?.complete ?? false,
    resumeAt: cache?.processedUntil ?? start,
    signal: job.signal,
    onProgress: reporter(job, row, end - start, position),
    onTranscript(segments, complete, processedUntil) {
      // Progress goes into the draft as it arrives, which is what lets a stopped scene resume.
      if (currentRow()) writeSpeech(studio, id, { speechCache: cacheOf(segments, complete, processedUntil) });
    },
  }).catch(error => {
    // An abort is tested first, so a cancel is never noted as silence. Otherwise the cache just
    // written decides whether the rejection only meant that nobody speaks.
    if (isAbort(error) || !settleSilence()) throw error;
  });
  if (!result) return;

  const now = currentRow();
  if (!now) throw abortError(STOPPED);
  // `cacheOf` stamps the expected engine on whatever it stores, so a result from another one has
  // to be turned away before that.
  if (result.engine !== RANKING_SPEECH_ENGINE) {
    throw new Error('Whisper 음성 인식 결과를 확인하지 못했어요. 다시 시도해주세요.');
  }
  const spokenCues = rankingSpeechCues(result.segments, now);
  // `speechEmpty` follows the cues and not the segments, as segments may yield no cue. The cache
  // is closed at the scene's end.
  writeSpeech(studio, id, {
    spokenCues,
    speechEmpty: !spokenCues.length,
    speechCache: cacheOf(result.segments, true, end),
    captionOrigin: 'phone-speech',
  });
}
