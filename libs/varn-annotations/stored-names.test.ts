/*
 * Compares the type ids of the persistable annotation classes and of the user actions with texts
 * written out here. Stored data refer to classes by such ids, so a changed one could no longer be
 * matched with its class. A failure therefore asks for the old id back, not for a new expectation.
 */
import { expect, it } from 'vitest';
import { Annotation } from './annotation';
import {
  CreateAnnotationAtEndAction,
  CreateAnnotationFromSelectionAction,
  CreateAnnotationPresetAction,
  DeleteAnnotationAction,
} from './create-actions';
import {
  AddAnnotationTagAction,
  DeleteAnnotationTagAction,
  SetAnnotationColorAction,
  SetAnnotationNameAction,
  SetAnnotationSecondsAction,
  SetAnnotationSignalsAction,
  SetAnnotationTickPosAction,
} from './edit-actions';
import { DatasetAnnotationsState, StandardAnnotations } from './standard-annotations';

it('names under which annotations are stored stay as they are', () => {
  // Made without arguments, so no engine or dataset is needed: the constructor of
  // `StandardAnnotations` calls `init` only when it gets one.
  const persistable = [new StandardAnnotations(), new DatasetAnnotationsState(), new Annotation()];
  // The version is part of the text, so raising it fails here as well.
  expect(persistable.map(({ _typeId_, version }) => `${_typeId_} ${version}`)).toEqual([
    'StandardAnnotations 1',
    'DatasetAnnotationsState 1',
    'Annotation 1',
  ]);
  const actions = [
    CreateAnnotationFromSelectionAction,
    CreateAnnotationPresetAction,
    CreateAnnotationAtEndAction,
    DeleteAnnotationAction,
    SetAnnotationNameAction,
    AddAnnotationTagAction,
    DeleteAnnotationTagAction,
    SetAnnotationColorAction,
    SetAnnotationSecondsAction,
    SetAnnotationTickPosAction,
    SetAnnotationSignalsAction,
  ];
  // Compared by position: an action added to the list above needs its id at the same place here.
  expect(actions.map(({ _typeId_ }) => _typeId_)).toEqual([
    '432e60c9-d811-4251-9175-287e971c3b04',
    'a47c004f-cf55-44af-ac4d-e44a019bdc50',
    '81c8a425-3960-4874-a6e1-73dad74bc422',
    '26493c25-17fd-4e01-9527-47681414652e',
    'bfa9d50f-d86f-449e-aeeb-279b881f3a41',
    'a9fa4628-462d-4b49-bdcd-da2db3ac0472',
    '7b8f9db4-7974-47a2-b327-c03ad5724323',
    'c60595fe-c540-41ec-9b60-238dee53e83b',
    'b125d0e2-105c-4b3d-b164-3793f8b986bd',
    'f1a31cd8-c065-4f1d-93e5-b36a5e0e1747',
    '43cd5439-9a01-4f63-858e-9820015c55ba',
  ]);
});
