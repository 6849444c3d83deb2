import { laterRequests } from './declare';

/** Families that are still to come. Each moves to a file of its own, with its types, when its handlers stand. */
export const later = {
  edgeonePages: laterRequests(
    'edgeonePages:projectList',
    'edgeonePages:deploy',
    'edgeonePages:deploymentList',
    'edgeonePages:resolvePreviewUrl',
    'edgeonePages:selectFolder',
    'edgeonePages:selectFile',
  ),
};
