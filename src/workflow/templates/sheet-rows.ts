/*
 * Ties the buttons and the form of the template sheets to their code, which is imported on demand.
 * Applying a template does without that import.
 */
import { onAction, onHook, type Rows, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { goFlowStep } from '../core/flow';
import type { WorkflowHost } from '../core/workflow-host';
import { applyWorkflowTemplate } from './apply';

/** The controls of the library's two sheets. Their code comes with the first that is opened. */
export function templateSheetRows(host: WorkflowHost): Rows {
  const sheets = () => whileHere(import('./sheets-ui'));
  const apply = async (id: string) => {
    // The step changes only once the template has been applied, so a failure leaves the user where
    // they were.
    await applyWorkflowTemplate(host, id);
    goFlowStep(host, 4);
  };
  // Repeated presses import the module again by name, but it is evaluated just once.
  return {
    clicks: [
      onHook('data-template', async id => (await sheets()).showTemplate(host, id)),
      onHook('data-template-apply', (id, button) => whileBusy(button, host, () => apply(id))),
      onAction('template-new', async () => (await sheets()).newTemplateSheet(host)),
    ],
    forms: [{ form: 'new-template-form', run: async (...form) => (await sheets()).saveNewTemplate(host, ...form) }],
  };
}
