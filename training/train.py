"""
Trains one model family, from charts to the file that the engine loads:
    npm run train -- cell --minutes 30
"""
import argparse
import json
from pathlib import Path

import torch

from bead_centre import BeadCentre
from bead_shape import BeadShape
from boundary import Boundary
from cell import Block, Cell, FineCell, Legend, Print, SmallCell
from digit import Digit
from grid import Grid, SecondGrid
from line import Line
from strips import Strips
from text import Text
from trainer import MODELS, held_out, train, with_share_of

FAMILIES = {
    'grid': Grid, 'second-grid': SecondGrid, 'boundary': Boundary,
    'cell': Cell, 'small-cell': SmallCell, 'fine-cell': FineCell, 'legend': Legend, 'block': Block, 'digit': Digit,
    'line': Line, 'strips': Strips, 'text': Text, 'bead-centre': BeadCentre, 'bead-shape': BeadShape, 'print': Print,
}

parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
parser.add_argument('family', choices=FAMILIES)
parser.add_argument('--minutes', type=float, default=30)
parser.add_argument('--processes', type=int, default=4)
parser.add_argument('--rate', type=float, default=6e-4)
parser.add_argument('--seed', type=int, default=1)
parser.add_argument('--start', help='weights to go on from; the shipped model or its nearest kin if not given, "new" for none')
parser.add_argument('--keep', type=float, default=0, help='the share of the weights started from in the result')
parser.add_argument('--out', help='where to put the result instead of the engine\'s models, without its ending')
options = parser.parse_args()

family = FAMILIES[options.family]()
model = MODELS / family.file
if options.start is None:
    kin = MODELS / getattr(family, 'kin', family.file)
    options.start = next((known for known in (model, kin) if known.exists()), None)
elif options.start == 'new':
    options.start = None
options.out = options.out or str(model.with_suffix(''))
net = train(family, options)
if options.start and options.keep:
    with_share_of(net, options.start, options.keep)
family.save(net, options.out + '.onnx')
with torch.no_grad():
    figures = family.figures(net.eval(), held_out(family.exporter, family.judged))
Path(options.out + '.json').write_text(json.dumps(figures, indent=2) + '\n')
print(options.out + '.onnx', figures)
