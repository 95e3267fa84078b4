import { vi } from 'vitest';
import { synthesize } from '../../../simulator/phone/speech';
import type { DubbingGenerator, DubbingRequest, DubbingResult } from '../../model/sound';
import { TTS_MODEL, TTS_PROFILE, TTS_REVISION } from './dubbing-data';

/** What an engine answers to a request, for tests. */
export function resultFor({ language, speaker, cuts }: DubbingRequest): DubbingResult {
  const identity = { model: TTS_MODEL, revision: TTS_REVISION, profile: TTS_PROFILE, language, speaker };
  return { ...identity, ...synthesize({ language, speaker, cuts }) };
}

/** An engine for tests that answers at once. */
export const testEngine = () => vi.fn<DubbingGenerator>(async request => resultFor(request));
