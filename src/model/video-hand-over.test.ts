/*
 * A clip's headline must come out empty when it equals its template's sample, here that of
 * `kinetic`, which the former id `impact` stands for.
 */
import { expect, test } from 'vitest';
import type { BatchClip, BatchSession } from './batch-job';
import { captionPreset } from './templates';
import { clipProject } from './video-hand-over';

test('a clip goes on with the headline that was written for it, but without the sample of its template', () => {
  const headlineOf = (headline: string) =>
    clipProject({ id: 'job' } as BatchSession, { style: 'impact', headline } as BatchClip).headline;
  expect([captionPreset('impact').headline, '첫눈'].map(headlineOf)).toEqual(['', '첫눈']);
});
