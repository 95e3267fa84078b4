/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { PlanCandidate, PlannedClip, PlannerVersion, PlanRequest, PlanSelection } from '../model/planning';
import type { SourceLanguage, TranscriptSegment } from '../model/transcript';

// Every check here takes what came from outside as `unknown` and fails with a finished Korean sentence; on the phone
// the same sentence tells the model what to correct. A stop is an `AbortError` on every road.

// Plans of shorts

/** What can be wrong with the picks of a planner. Other faults have a sentence only. */
export type PlanErrorCode =
  | 'INVALID_SELECTION_LIST'
  | 'EMPTY_SELECTIONS'
  | 'TOO_MANY_SELECTIONS'
  | 'OVERLAPPING_SELECTIONS'
  | 'EVIDENCE_MISMATCH';

export interface PlanError extends Error {
  code?: PlanErrorCode;
  /** Candidates that overlap too much, the one accepted first in front. */
  conflictingIds?: [number, number];
}

export interface SelectionRules {
  /** Each pick needs a reason of its own. */
  story?: boolean;
  /** Each pick quotes its answer. */
  content?: boolean;
  /** Headline and hooks are in this language. */
  language?: SourceLanguage;
}

/** `planning/shorts-plan-data`. Runs on the server as well. */
export interface ShortsPlanData {
  readonly PLANNER_VERSION: PlannerVersion;
  /** Refuses every key that a request doesn't have, so words and their times never leave the device. */
  validatePlanInput(input: unknown): PlanRequest;
  /** Can be empty. */
  planCandidates(request: PlanRequest): PlanCandidate[];
  /** By start. Fails with a `PlanError`. */
  validateSelections(
    reply: unknown,
    candidates: PlanCandidate[],
    count: number,
    rules?: SelectionRules,
  ): PlanSelection[];
  /** `request`: the one that was sent, but with the caller's own segments, so that subtitles get the times of their words. */
  materializeServerPlan(request: PlanRequest, reply: unknown): PlannedClip[];
}

/** Windows of at most `length` seconds (60), numbered by start. */
export type CandidateBuilder = (segments: TranscriptSegment[], duration: number, length?: number) => PlanCandidate[];

/** `planning/story-candidates` */
export interface StoryCandidates {
  readonly STORY_MAX_CANDIDATES: 64;
  /** Characters of all candidates together. */
  readonly STORY_TEXT_BUDGET: 18000;
  /** Planner version 2. */
  buildStoryCandidates: CandidateBuilder;
}

/** `planning/content-sentences` */
export interface ContentSentences {
  /** Why the candidate doesn't stand on its own, in Korean; empty when it does. */
  contentClosureIssue(candidate: Pick<PlanCandidate, 'text' | 'cues'>): string;
  validAnswerEvidence(candidate: Pick<PlanCandidate, 'text'>, quote: unknown): boolean;
}

/** `planning/content-candidates` */
export interface ContentCandidates {
  /** Planner versions 3 to 6, in this order. */
  buildContentCandidates: CandidateBuilder;
  buildVerifiedContentCandidates: CandidateBuilder;
  buildSpeechContentCandidates: CandidateBuilder;
  buildDiverseContentCandidates: CandidateBuilder;
}
