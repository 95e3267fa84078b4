/*
 * Times two actions against the length of a screen frame while 300 projects are loaded: rendering
 * after a change of the search, and saving one project. The first works on state alone, the second
 * also on a filled localStorage.
 */
import { test } from 'vitest';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../../shared/bench';
import { html, setMarkup } from '../../shared/html';
import { addPage, render, showPage } from '../frame/routes';
import { state } from '../frame/state';
import { projectsPage } from '../screens/projects-page';
import { newProject } from './new-project';
import { STORAGE_KEY, saveProject } from './project-list';

const cue = { start: 1, end: 3, text: '로션이 마르기 전에 바르기 때문이에요' };

test('a creator with 300 projects', () => {
  setMarkup(document.body, html`<main id="main"></main>`);
  addPage('home', projectsPage);
  void showPage();
  state.projects = Array.from({ length: 300 }, (_, index) => ({
    ...newProject('file'),
    title: `퇴근길 ${index}분 파스타, 설거지는 하나`,
    subtitleCues: Array.from({ length: 20 }, () => cue),
  }));
  // The text alternates between 9 and 99, so each run renders a search that differs from the one
  // before.
  const search = () => {
    state.search = state.search === '9' ? '99' : '9';
    render();
  };
  figure('A letter typed into the search among 300 projects', millisecondsOf(search), SCREEN_FRAME_MS);

  // The stored list must hold the same 300 projects as the state before saving is timed.
  localStorage.setItem(STORAGE_KEY, JSON.stringify(state.projects));
  const [first = newProject('file')] = state.projects;
  figure(
    'Saving one of 300 projects with 20 captions each',
    millisecondsOf(() => saveProject(first)),
    SCREEN_FRAME_MS,
  );
  localStorage.clear();
});
