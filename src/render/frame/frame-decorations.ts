/*
 * Paints the ornament that belongs to a design's variant, then the design's tag as small text near
 * the top. Ornaments are looked up in a table and run in a state of their own with fill and stroke
 * preset to the accent colour, so a painter may change colour, opacity or line width freely.
 * Variants without an entry get no ornament.
 */
import { APP_FONT, type LayoutDesign } from '../../model/look';
import { inOwnState } from '../picture/surface';
import type { Scene } from './frame-scene';

type Painter = (scene: Scene) => void;

/** A thin line, `share` of the frame wide, at least a pixel. */
const hairline = (scene: Scene, share: number): number => Math.max(1, share * scene.width);

/**
 * Place and length are shares of the frame. The opacity stays at 0.5 afterwards, so call it only
 * from a painter, whose state is undone.
 */
function rule(scene: Scene, left: number, top: number, length: number): void {
  const { surface, width, height } = scene;
  surface.globalAlpha = 0.5;
  surface.fillRect(left * width, top * height, length * width, hairline(scene, 0.0015));
}

/** What a design draws around the video, in the template's accent colour. */
const ORNAMENTS: Partial<Record<LayoutDesign['variant'], Painter>> = {
  spark({ surface, width, height }) {
    surface.beginPath();
    // Where the canvas has no `roundRect` the path stays empty and the fill draws nothing.
    surface.roundRect?.(0.045 * width, 0.07 * height, 0.007 * width, 0.12 * height, 0.0035 * width);
    surface.fill();
  },
  zoom(scene) {
    const { surface, width, video } = scene;
    const arm = 0.035 * width;
    const gap = 0.015 * width;
    // Draws one bracket: 1 opens to the right and down, for the upper left corner; -1 opens to the
    // left and up, for the lower right.
    const corner = (x: number, y: number, direction: 1 | -1) => {
      surface.moveTo(x, y + direction * arm);
      surface.lineTo(x, y);
      surface.lineTo(x + direction * arm, y);
    };
    surface.lineWidth = hairline(scene, 0.002);
    surface.beginPath();
    corner(video.x - gap, video.y - gap, 1);
    corner(video.x + video.w + gap, video.y + video.h + gap, -1);
    surface.stroke();
  },
  night: scene => rule(scene, 0.075, 0.055, 0.85),
  sun({ surface, width, height }) {
    const radius = 0.021 * width;
    surface.lineWidth = 0.003 * width;
    surface.beginPath();
    // Adding the radius makes 0.032 of the height the circle's upper edge, not its centre.
    surface.arc(0.899 * width, 0.032 * height + radius, radius, 0, 2 * Math.PI);
    surface.stroke();
  },
  air(scene) {
    // A commentary may stand there, and the rule would show through it.
    if (!scene.note) rule(scene, 0.44, 0.89, 0.12);
  },
  paper(scene) {
    const { surface, width, video } = scene;
    const edge = 0.015 * width;
    // The margin is 0.015 of the width at the top and sides but 0.035 below: 10.8 and 25.2 pixels
    // at a width of 720. The sheet also fills the video's own area, so the video must be painted
    // later to be seen.
    const sheet = [video.x - edge, video.y - edge, video.w + 0.03 * width, video.h + 0.05 * width] as const;
    surface.fillStyle = '#fffdf7';
    // The shadow is confined to the fill; the outline below is stroked without one.
    inOwnState(surface, () => {
      surface.shadowColor = '#00000022';
      surface.shadowBlur = 0.015 * width;
      surface.shadowOffsetY = 0.007 * width;
      surface.fillRect(...sheet);
    });
    surface.strokeStyle = '#e2d7c5';
    surface.lineWidth = hairline(scene, 0.001);
    surface.strokeRect(...sheet);
  },
};

export function drawDecorations(scene: Scene): void {
  const { surface, width, height, design, layout } = scene;
  inOwnState(surface, () => {
    surface.fillStyle = layout.accent;
    surface.strokeStyle = layout.accent;
    ORNAMENTS[design.variant]?.(scene);
  });
  if (!design.tag) return;
  // Set again, because the colour given to the ornament ended with its state.
  surface.fillStyle = layout.accent;
  surface.font = `700 ${0.019 * width}px ${APP_FONT}`;
  surface.fillText(design.tag, 0.075 * width, 0.03 * height);
}
