/**
 * What a child window and the main window say to each other. The child works on the main window's models through proxies:
 * reads, calls and listings are requests that are answered before they return; what can be observed is kept up to date by
 * change messages.
 */
import { z } from 'zod';

export const kRequestChannel = 'win-request';
export const kEventsChannel = 'window-events';
/** Followed by the id of the child window, as the next. */
export const kRequestChannelPrefix = 'win-request:';
export const kEventsChannelPrefix = 'window-events:';
/** Followed by the id of the observable. */
export const kObservableChannelPrefix = 'observable:';
export const kOpenWindowChannel = 'open-win';
export const kCloseWindowChannel = 'close-window';
export const kThemeChange = 'theme-change';

export const createWindowEventsChannelName = (windowId: string): string => `${kEventsChannelPrefix}${windowId}`;

export enum WindowRequestInfoType {
  Fetch = 'fetch',
  Function = 'function',
  Keys = 'keys',
}

/** Absent: the model that the window was opened with. */
const objectId = z.string().optional();

export const FetchInfo = z.object({ type: z.literal(WindowRequestInfoType.Fetch), property: z.string(), objectId });
export const FunctionInfo = z.object({
  type: z.literal(WindowRequestInfoType.Function),
  property: z.string(),
  objectId,
  args: z.array(z.unknown()),
});
export const KeyRequestInfo = z.object({ type: z.literal(WindowRequestInfoType.Keys), objectId });

export const PropertyRequestInfo = z.discriminatedUnion('type', [FetchInfo, FunctionInfo]);
export const WindowRequestInfo = z.discriminatedUnion('type', [FetchInfo, FunctionInfo, KeyRequestInfo]);
/** The text tells requests apart. */
export const WindowRequestPayload = z.tuple([z.string(), WindowRequestInfo]);

export type PropertyRequestInfo = z.infer<typeof PropertyRequestInfo>;
export type WindowRequestInfo = z.infer<typeof WindowRequestInfo>;

export enum ValueType {
  Primitive = 0,
  Object = 1,
  Function = 2,
  Array = 3,
}

/** The answer to a read or a call. With an observable id, changes of the value follow under it. */
export type RequestResult = { observableId?: string } & (
  | { type: ValueType.Primitive; value: unknown }
  /** Without an id: no object. */
  | { type: ValueType.Object; objectId?: string }
  | { type: ValueType.Function }
  | { type: ValueType.Array; objectId: string; arrayLength: number }
);

export enum MainWindowEventType {
  LoadComplete = 'load-complete',
  Closed = 'closed',
  PositionChanged = 'position-changed',
}

export const LoadCompleteWindowEvent = z.object({ type: z.literal(MainWindowEventType.LoadComplete) });
export const ClosedWindowEvent = z.object({ type: z.literal(MainWindowEventType.Closed) });
export const PositionChangedWindowEvent = z.object({
  type: z.literal(MainWindowEventType.PositionChanged),
  bounds: z.object({ height: z.number(), width: z.number(), x: z.number(), y: z.number() }),
});
export const WindowEvent = z.discriminatedUnion('type', [
  LoadCompleteWindowEvent,
  ClosedWindowEvent,
  PositionChangedWindowEvent,
]);

/** How a child window starts: written as JSON into one of its arguments, after the prefix. */
export const ChildWindowInitilizationState = z.object({ componentPath: z.string(), themeId: z.string() });
export type ChildWindowInitilizationState = z.infer<typeof ChildWindowInitilizationState>;

export const kChildWindowInitilizationStatePrefix = '--varn-child-window=';
